/*
 * Shows the chain of pedals as columns and lets the user rearrange it by hand. Lay fetches the
 * order from the services, has BoardPlaces work out where everything belongs, and gives each pedal
 * a target; OnGlide moves the pedals there frame by frame, and PlacePedals brings them from board
 * to window coordinates. A pedal in the hand goes through Take, Carry and Drop, or ends in
 * PutBack. Its target place flows back into Lay, which makes the neighbours step aside. The
 * services own the order: mStages is only the copy on show.
 */
#include "pedals/board.h"

#include <cmath>

#include "controls/text.h"
#include "pedals/board_marks.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"
#include "pedals/pedal_view.h"
#include "pedals/shelf.h"

namespace pedals {

// Keeps a reference to the services, which must outlive the board.
FXOverlay::FXOverlay(Host& host, PedalServices& services, BoardSetup setup)
    : Card(host), mServices(services), mSetup(std::move(setup)) {}
// Stands here because the header only declares PedalView, and destroying the unique_ptrs needs the
// whole type.
FXOverlay::~FXOverlay() = default;

void FXOverlay::OnAttached() {
  for (const int slot : mSetup.slots)
    mPedals.push_back(std::make_unique<PedalView>(mHost, *this, mPane, slot));
  const auto mark = [this](auto&&... parts) {
    return Graphics()->AttachControl(new BoardMark(mHost, parts...));
  };
  // A press on a thumb grabs it and then hands the mouse to the board, so that OnMouseDrag and
  // OnMouseUp serve thumbs and ground alike.
  const auto thumb = [&](ScrollView::Axis axis) {
    return mark(PaintThumb, [this, axis](float x, float y) {
      mScroll.GrabThumb(axis, x, y);
      Graphics()->PassMouseTo(*this);
    });
  };
  mThumbX = thumb(ScrollView::kX);
  mThumbY = thumb(ScrollView::kY);
  mShelf = Add(new FXShelf(mHost, *this));
  // Stays null on boards that don't close, hence the checks wherever it is used.
  if (mSetup.closes) mCloseBox = mark(PaintCloseBox, [this](float, float) { Close(); });
  for (BoardMark* thumb : {mThumbX, mThumbY}) thumb->SetTooltip("Scroll: Drag to see the other pedals.");
  if (mCloseBox) mCloseBox->SetTooltip("Close: Return to the oscillators.");
  mWhereFrom = mark(PaintWhereFrom);
  mBar = mark(PaintDropBar);
  mGhost = mark([this](IGraphics& g, const IRECT& box, bool) { PaintHand(g, box); });
}

// --- What lies where

IRECT FXOverlay::Ground() const {
  const IRECT box = Box();
  // On a box lower than the shelf the ground is empty instead of upside down.
  return {box.L, box.T, box.R, std::max(box.B - mSetup.measures.shelfHeight, box.T)};
}

void FXOverlay::OnResize() {
  // There is nothing to lay out before OnAttached has made the shelf.
  if (!mShelf) return;
  const BoardMeasures& m = mSetup.measures;
  mShelf->Place(Box().FromBottom(m.shelfHeight + m.raised));
  mPane.Renew();
  Lay();
  // A new size shouldn't set the pedals gliding: they jump to their targets. Lay has placed them
  // at their old spots, so they are placed once more.
  for (const auto& pedal : mPedals) pedal->now = pedal->target;
  PlacePedals();
}

// Those that are new in the chain come from where they were let go.
void FXOverlay::Lay() {
  const IRECT box = Box(), ground = Ground();
  mStages = mServices.Stages();
  mPlaces = BoardPlaces(mSetup.measures, mStages, box.W(), box.H(), mTarget);
  mScroll.SetArea(ground, mPlaces.Width(), mPlaces.Height() - mSetup.measures.shelfHeight,
                  Graphics()->GetBackingPixelScale());
  mShelf->Offer(FreeFXPedals(mStages, mSetup.slots));
  for (const auto& pedal : mPedals) {
    const auto& places = mPlaces.Pedals();
    const auto at = std::find_if(places.begin(), places.end(), [&](const BoardPlaces::Pedal& place) {
      return place.slot == pedal->Slot();
    });
    // A pedal outside the chain gets an empty target and vanishes at once. One that had no box
    // appears right at its target, unless Drop has set `now` to the hand before.
    pedal->target = at == places.end() ? IRECT{} : at->box;
    if (pedal->now.Empty() || pedal->target.Empty()) pedal->now = pedal->target;
  }
  PlacePedals();
  Glide();
}

void FXOverlay::PlacePedals() {
  if (IsHidden()) return;
  const IRECT ground = Ground();
  mPane.SetArea(ground);
  mPane.ScrollTo(mScroll.PixelsX(), mScroll.PixelsY());
  const float scale = Graphics()->GetBackingPixelScale();
  for (const auto& pedal : mPedals) {
    const IRECT& box = pedal->now;
    if (box.Empty()) {
      pedal->Hide();
      continue;
    }
    // On whole pixels, or the letters would tremble on the way.
    const float x = NearestPixel(box.L * scale) / scale, y = NearestPixel(box.T * scale) / scale;
    pedal->Place(mScroll.ToWindow(IRECT::Sized(x, y, box.W(), box.H())), ground);
  }
  if (mCloseBox) mCloseBox->Show(IRECT::Around(ground.R - 30, ground.T + 26, 48, 48));
  mThumbX->Show(mScroll.Thumb(ScrollView::kX));
  mThumbY->Show(mScroll.Thumb(ScrollView::kY));
  IRECT bar = mPlaces.Mark();
  if (!bar.Empty()) bar = mScroll.ToWindow(bar);
  // The bar for a new column spans the ground from top to bottom, however far the board is
  // scrolled.
  if (!bar.Empty() && mTarget.IsNewStage()) bar = {bar.L, ground.T, bar.R, ground.B};
  mBar->Show(bar.Intersects(ground) ? bar.Intersection(ground) : IRECT{});
  const bool isEmpty = mStages.empty() && mCarried < 0;
  mWhereFrom->Show(isEmpty ? IRECT::Around(ground.MidX(), ground.MidY(), ground.W() - 40, 24) : IRECT{});
}

void FXOverlay::Glide() {
  // A glide that is under way goes on undisturbed, so this may be called at every mouse move.
  if (!GetAnimationFunction()) SetAnimation([this](IControl*) { OnGlide(); });
}

void FXOverlay::OnGlide() {
  constexpr double kFrame = 1.0 / 60, kLeft = 0.7;  // of the way, after a frame
  const double now = Graphics()->Now(), passed = mLastGlide < 0 ? kFrame : std::max(now - mLastGlide, 0.0);
  mLastGlide = now;
  // Makes the speed independent of the frame rate: after 1/60 s a pedal has covered 0.3 of its
  // way, after 1/30 s 1 - 0.7 * 0.7 = 0.51, the same as in two short frames.
  const auto part = static_cast<float>(1 - std::pow(kLeft, passed / kFrame));
  bool moves = mScroll.Advance(now), goesOn = mScroll.IsMoving();
  for (const auto& pedal : mPedals) {
    if (!pedal->IsUnderWay()) continue;
    pedal->Move(part);
    moves = true;
    goesOn |= pedal->IsUnderWay();
  }
  if (moves) PlacePedals();
  if (moves && mCarried >= 0) Carry(mCarried, mHandX, mHandY);  // something else has come below it
  if (goesOn) return;
  // Otherwise the next glide would count the whole pause as its first frame.
  mLastGlide = -1;
  OnEndAnimation();
}

bool FXOverlay::IsDirty() {
  // Used as a regular look at the services: this is where changes to the order made elsewhere are
  // noticed.
  if (mStages != mServices.Stages()) Lay();
  for (const auto& pedal : mPedals) pedal->Follow();
  return false;
}

void FXOverlay::Hide(bool hide) {
  Card::Hide(hide);
  if (!mShelf) return;
  if (!hide) return OnResize();
  // The card is hidden by now, so the Lay in PutBack leaves the pedals unplaced. Pedals and marks
  // are then hidden one by one.
  PutBack();
  for (const auto& pedal : mPedals) pedal->Hide();
  for (BoardMark* mark : {mThumbX, mThumbY, mCloseBox, mBar, mGhost, mWhereFrom}) {
    if (mark) mark->Show({});
  }
}

void FXOverlay::PaintContent(IGraphics& g, const IRECT& content) {
  g.FillRect({255, 30, 30, 34}, content);
}

// --- The order

void FXOverlay::Carry(int slot, float x, float y) {
  // After PutBack mTaken is -1, so further pulls of the same press end here.
  if (slot != mTaken) return;
  const bool isNew = std::exchange(mCarried, slot) != slot;
  mHandX = x;
  mHandY = y;
  const IRECT ground = Ground();
  FXPlace target;
  if (IsOnShelf(y)) {
    mScroll.EndCarry();
  } else {
    mScroll.Carry(x, y);
    // From window to board coordinates: with the ground at 100 and 50 scrolled, a pointer at 300
    // is at 250 on the board.
    target = mPlaces.FindPlace(x - ground.L + mScroll.X(), y - ground.T + mScroll.Y());
    // Where it stands already, nobody needs to make room.
    if (WithFXPedal(mStages, slot, target) == mStages) target = {};
  }
  // Lays out only when the target changes, or at the first pull, when the hint of an empty board
  // has to go. The code below needs mPlaces with the new target.
  if (std::exchange(mTarget, target) != target || isNew) Lay();
  // Beside the pointer, so that one sees where it is going, and never on the title below that place.
  constexpr float kWidth = 216, kHeight = FXPedalBody::kTitle + 23, kBelowTitle = 45;
  // The inner max keeps the upper limit from falling below the lower one on a narrow ground, which
  // std::clamp doesn't allow.
  const float left = std::clamp(x + 14, ground.L, std::max(ground.R - kWidth, ground.L));
  float top = y + 16;
  if (const IRECT line = mScroll.ToWindow(mPlaces.Mark()); mTarget.IsSomewhere() && !mTarget.IsNewStage()) {
    // With the bar at 100 to 104 and the pointer at 90, the top moves from 106 to 149.
    if (top < line.B + kBelowTitle && top + kHeight > line.T) top = line.B + kBelowTitle;
  }
  mGhost->Show(IRECT::Sized(left, std::min(top, Box().B - kHeight), kWidth, kHeight));
  // The text may change while the box stays the same.
  mGhost->SetDirty(false);
  Glide();
}

std::string FXOverlay::WhatDropDoes() const {
  if (!IsOnShelf(mHandY)) return DropText(mTarget, mSetup.playsInLine);
  // Dropping a pedal on the shelf that came from there changes nothing, so it promises nothing.
  return FindFXPedal(mStages, mCarried).IsSomewhere() ? "Drop to Remove" : "";
}

void FXOverlay::PaintHand(IGraphics& g, const IRECT& box) const {
  g.DrawShadow(box);
  if (mCarried < 0) return;
  FXPedalBody::PaintCase(g, box, mCarried, 1);
  DrawFittedText(g, {12, look::kText, kMediumFont}, WhatDropDoes(),
                 {box.L + 6, box.T + FXPedalBody::kTitle, box.R - 6, box.B});
}

void FXOverlay::CarryLink(float x, float y) {
  if (IsOnShelf(y)) return mScroll.EndCarry();
  mScroll.Carry(x, y);
  Glide();
}

void FXOverlay::PutBack() {
  // Cleared even if nothing was lifted yet, so that the rest of the press is ignored.
  mTaken = -1;
  if (std::exchange(mCarried, -1) < 0) return;
  mTarget = {};
  mScroll.EndCarry();
  mGhost->Show({});
  Lay();
}

bool FXOverlay::OnKey(const IKeyPress& key) {
  if (key.VK != iplug::kVK_ESCAPE || mCarried < 0) return false;
  PutBack();
  return true;
}

void FXOverlay::Drop(int slot, float x, float y) {
  if (slot != mTaken) return;
  const bool carried = mCarried >= 0;
  if (carried) Carry(slot, x, y);
  // Copied first, as PutBack clears mTarget. Without a pull before it, the press was a mere click
  // and changes nothing.
  const FXPlace target = mTarget;
  PutBack();
  if (!carried) return;
  if (IsOnShelf(y)) return Remove(slot);
  const IRECT ground = Ground();
  const BoardMeasures& m = mSetup.measures;
  // Starts the glide at the pointer, which holds the pedal by the middle of its title. The slot
  // has to be one of mSetup.slots, as only those have a view.
  const auto pedal =
      std::find_if(mPedals.begin(), mPedals.end(), [&](const auto& p) { return p->Slot() == slot; });
  (*pedal)->now =
      IRECT::Sized(x - ground.L + mScroll.X() - m.pedalWidth / 2,
                   y - ground.T + mScroll.Y() - FXPedalBody::kTitle / 2, m.pedalWidth, m.pedalHeight);
  const FXStages stages = WithFXPedal(mStages, slot, target);
  if (stages != mStages) mServices.Arrange(stages);
  // Needed even if the order is unchanged, to send the pedal from the hand to its place, or to
  // hide it if it has none.
  Lay();
}

void FXOverlay::Remove(int slot) {
  const FXStages stages = WithoutFXPedal(mStages, slot);
  if (stages == mStages) return;
  mServices.Arrange(stages);
  Lay();
}

// --- The ground

void FXOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  mScroll.GrabContent(x, y);
}
void FXOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mScroll.Pull(x, y);
  Glide();
}
void FXOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mScroll.LetGo();
}
void FXOverlay::OnTouchCancelled(float, float, const IMouseMod&) {
  mScroll.LetGo();
}
void FXOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  if (IsOnShelf(y)) return mShelf->OnMouseWheel(x, y, mod, d);
  if (mScroll.Wheel(mod, d)) Glide();
}
bool FXOverlay::OnTwoFingers(float dX, float dY) {
  if (dX != 0 || dY != 0) {
    // The content follows the fingers, so the scroll position moves against them.
    mScroll.GlideBy(-dX, -dY);
    Glide();
  }
  return true;
}

std::string FXOverlay::HintAt(float, float) const {
  return std::string("Effects: The sound goes through the pedals from left to right") +
         (mSetup.playsInLine ? ", and down each column." : ". Those of one column play side by side.");
}

}  // namespace pedals
