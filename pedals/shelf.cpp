/*
 * Lays the unused pedals in a scrolling row along the lower edge and turns the hand's moves into
 * calls to the board. A press on a pedal takes it, and the drag and the release then go to the
 * board; a press beside the pedals pulls the row. PedalBox is the one place that knows where a
 * pedal lies, so painting, hovering and pressing agree.
 */
#include "pedals/shelf.h"

#include "controls/text.h"
#include "pedals/board.h"
#include "pedals/pedal_body.h"
#include "pedals/pedal_table.h"

namespace pedals {

// --- What lies where

IRECT FXShelf::Strip(const IRECT& box) const {
  return box.FromBottom(mBoard.Setup().measures.shelfHeight);
}

IRECT FXShelf::PedalBox(size_t place) const {
  constexpr float kMargin = 20;
  const BoardMeasures& m = mBoard.Setup().measures;
  const float left = kMargin + static_cast<float>(place) * (m.shelfWidth + m.gap);
  // mRaised holds a slot, not a place in the row, so it stays with its pedal when Offer changes
  // the order.
  const float rise = mSlots[place] == mRaised ? m.raised : 0;
  return mScroll.ToWindow(IRECT::Sized(left, -rise, m.shelfWidth, m.pedalHeight));
}

int FXShelf::SlotAt(float x, float y) const {
  for (size_t i = 0; i < mSlots.size(); ++i) {
    if (PedalBox(i).Contains(x, y)) return mSlots[i];
  }
  return -1;
}

bool FXShelf::Hits(const IRECT& box, float x, float y) const {
  // A raised pedal stands out above the strip, and that part has to take the mouse too.
  return Strip(box).Contains(x, y) || (box.Contains(x, y) && SlotAt(x, y) >= 0);
}

void FXShelf::Offer(std::vector<int> slots) {
  if (slots == mSlots) return;
  mSlots = std::move(slots);
  OnResize();
}

void FXShelf::OnResize() {
  constexpr float kMargin = 20;
  const BoardMeasures& m = mBoard.Setup().measures;
  const IRECT strip = Strip(Box());
  // Three pedals 100 wide with gaps of 10 make 3 * 110 - 10 + 40 = 360: no gap after the last one,
  // a margin at both ends.
  mScroll.SetArea({strip.L, strip.T, strip.R - m.shelfEnd, strip.B},
                  static_cast<float>(mSlots.size()) * (m.shelfWidth + m.gap) - m.gap + 2 * kMargin,
                  strip.H());
  SetDirty(false);
}

void FXShelf::Glide() {
  // A running animation is kept, since it advances the same mScroll until that comes to rest.
  if (GetAnimationFunction()) return;
  SetAnimation([this](IControl*) {
    mScroll.Advance(Graphics()->Now());
    if (!mScroll.IsMoving()) OnEndAnimation();
  });
}

// --- The hand

void FXShelf::OnMouseDown(float x, float y, const IMouseMod&) {
  if (mScroll.GrabThumb(x, y)) return;
  mPressed = SlotAt(x, y);
  if (mPressed >= 0) {
    mBoard.Take(mPressed);
  } else {
    mScroll.GrabContent(x, y);
  }
}

void FXShelf::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (mPressed >= 0) return mBoard.Carry(mPressed, x, y);
  mScroll.Pull(x, y);
  Glide();
}

void FXShelf::OnMouseUp(float x, float y, const IMouseMod&) {
  mScroll.LetGo();
  // mPressed is already -1 when Drop runs, so nothing the board does there can meet a press that
  // is over.
  if (mPressed >= 0) mBoard.Drop(std::exchange(mPressed, -1), x, y);
}

void FXShelf::OnTouchCancelled(float, float, const IMouseMod&) {
  mScroll.LetGo();
  if (std::exchange(mPressed, -1) >= 0) mBoard.PutBack();
}

void FXShelf::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  if (mScroll.Wheel(mod, d)) Glide();
}

bool FXShelf::OnTwoFingers(float dX, float dY) {
  if (dX != 0) {
    mScroll.GlideBy(-dX, 0);
    Glide();
  }
  return true;
}

void FXShelf::OnMouseOver(float x, float y, const IMouseMod&) {
  Update(mRaised, SlotAt(x, y));
}
void FXShelf::OnMouseOut() {
  Update(mRaised, -1);
}

std::string FXShelf::HintAt(float x, float y) const {
  const int slot = SlotAt(x, y);
  return slot < 0 ? "Pedals that aren't used." : PedalTitle(slot) + ": Drag it into the sound.";
}

// --- Picture

bool FXShelf::IsDirty() {
  // Paint dims the pedal by this copy, so it is brought up to date before the question whether to
  // draw is answered.
  Update(mCarried, mBoard.Carried());
  return Control::IsDirty();
}

void FXShelf::Paint(IGraphics& g, const IRECT& box) {
  const IRECT strip = Strip(box);
  g.FillRect(look::kWindow, strip);
  g.FillRect(mCarried >= 0 ? look::kAccent : look::kFrame, strip.FromTop(1));
  const auto clip = [&](const IRECT& r) { g.PathClipRegion(r.Intersection(box)); };
  const IRECT& shown = mScroll.Area();
  clip({shown.L, box.T, shown.R, box.B});
  for (size_t i = 0; i < mSlots.size(); ++i) {
    const IRECT pedal = PedalBox(i);
    if (pedal.R < shown.L || pedal.L > shown.R) continue;
    FXPedalBody::PaintCase(g, pedal, mSlots[i], mSlots[i] == mCarried ? 0.4f : 1);
  }
  mScroll.DrawThumbs(g);
  g.PathClipRegion();
}

}  // namespace pedals
