/*
 * Runs the frame, pointer and painting cycle of a card whose page can be taller than its window.
 * Before a frame, scrolling settles the layout, the derived card looks for changes, and then the
 * buttons and play lines are brought up to date. The hand goes to the page's thumb, the card's own
 * things or the view's bar, and FinishEdits lets go of them.
 */
#include "editor/samples/sample_card.h"

#include <cmath>

namespace editor {

SampleCard::SampleCard(controls::Host& host, float leastHeight) : Card(host), mLeastHeight(leastHeight) {}

void SampleCard::OnAttached() {
  Graphics()->AttachGestureRecognizer(EGestureType::Pinch);
}

void SampleCard::FinishEdits() {
  mView.LetGo();
  mPage.LetGo();
  SetDirty(false);
}

IRECT SampleCard::Page() const {
  const IRECT box = Box();
  // With a box 400 high, a least height of 520 and 50 scrolled, the page is 520 high and begins 50
  // above the box.
  return IRECT::Sized(box.L, box.T - mPage.Y(), box.W(), std::max(box.H(), mLeastHeight));
}

void SampleCard::OnResize() {
  const IRECT box = Box();
  mPage.SetArea(box, box.W(), std::max(box.H(), mLeastHeight));
  LayOut();
}

bool SampleCard::IsDirty() {
  if (IsHidden()) return false;
  if (mPage.IsMoving() && mPage.Advance(Graphics()->Now())) {
    LayOut();
    SetDirty(false);
  }
  Watch();
  mButtons.Follow();
  // Lines that move with the notes: what lies beside them needn't be painted again.
  std::vector<double> playing = PlayPlaces();
  if (playing != mPlaying) {
    // The old places are marked to wipe the lines there, the new ones to draw them.
    for (const std::vector<double>* places : {&mPlaying, &playing})
      for (const double place : *places) SetPartDirty(mView.LineBox(place));
    mPlaying = std::move(playing);
  }
  return Card::IsDirty();
}

void SampleCard::DrawPlayLines(IGraphics& g) const {
  for (const double place : mPlaying) mView.DrawPlayLine(g, place);
}

// --- The hand

void SampleCard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  FinishEdits();
  if (mPage.GrabThumb(x, y)) return;
  // The scroll bar gets the press when the derived card finds nothing under it.
  if (!Press(x, y, mod)) mView.GrabBar(x, y);
  SetDirty(false);
}

void SampleCard::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (mPage.IsHeld()) {
    mPage.Pull(x, y);
    LayOut();
  } else if (mView.IsBarHeld()) {
    mView.PullBar(x);
  } else {
    return Pull(x, dX, dY, mod);
  }
  SetDirty(false);
}

void SampleCard::OnMouseWheel(float x, float, const IMouseMod& mod, float d) {
  if (!mView.Wheel(x, mod, d) && !mPage.Wheel(mod, d)) return;
  LayOut();
  SetDirty(false);
}

bool SampleCard::OnGesture(const IGestureInfo& info) {
  if (info.state == EGestureState::Began) FinishEdits();
  if (!mView.Pinch(info)) return false;
  SetDirty(false);
  return true;
}

void SampleCard::PaintContent(IGraphics& g, const IRECT& content) {
  g.FillRect(look::kPanel, content);
  if (mPage.Max(ScrollView::kY) <= 0) return PaintPage(g);
  g.StartLayer(nullptr, content);  // nothing of a higher page shows beside the card
  PaintPage(g);
  g.DrawLayer(g.EndLayer());
  mPage.DrawThumbs(g);
}

}  // namespace editor
