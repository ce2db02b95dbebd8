/*
 * What controls have in common: drawing under a zoom or from a kept picture, passing on wheel and
 * finger movements, telling what is hovered, and spreading edits over blocks. SetClean notes that
 * a picture may be old, and DrawKept acts on it at the next drawing. Movements go to the host for
 * controls on the canvas, and otherwise to the card below, if there is one. Edits by wheel and
 * resets to the default both end in Change.
 */
#include "controls/control.h"

#include <cmath>

#include "controls/card.h"
#include "framework/graphics/edit_gesture.h"
#include "framework/plugin/plugin.h"

namespace controls {
namespace {

// The card that a control in front of it belongs to. Null for a card itself, and for what lies on no card.
Card* CardBelow(const Control& control, float x, float y) {
  const IGraphics* graphics = control.Graphics();
  if (!graphics || dynamic_cast<const Card*>(&control)) return nullptr;
  // Controls later in the list lie in front, so the search goes down from this control's own
  // place. If it isn't in the list, `i` ends at -1 and the second loop doesn't run.
  int i = graphics->NControls() - 1;
  while (i >= 0 && graphics->GetControl(i) != &control) --i;
  while (--i >= 0) {
    IControl* below = graphics->GetControl(i);
    if (below->IsHidden() || !below->GetRECT().Contains(x, y)) continue;
    if (auto* card = dynamic_cast<Card*>(below)) return card;
  }
  return nullptr;
}

}  // namespace

void Control::PlaceZoomed(const IRECT& onScreen, float zoom) {
  if (onScreen == mRECT && zoom == mZoom) return;
  // The zoom must be set before OnResize, as Box divides by it: at zoom 2, 100 to 300 on the
  // window is 50 to 150 in the box.
  mZoom = zoom;
  mRECT = mTargetRECT = onScreen;
  OnResize();
}

void Control::Draw(IGraphics& g) {
  if (mKeepsPicture) return DrawKept(g);
  if (mZoom == 1) return Paint(g, mRECT);
  const Painter::Zoom zoom(g, mZoom);
  Paint(g, Box());
}

void Control::SetClean() {
  // Must be read before IControl::SetClean clears it. The mark then stays until DrawKept takes it.
  mPictureIsOld |= IControl::IsDirty();  // else it has only come into view
  IControl::SetClean();
}

void Control::DrawKept(IGraphics& g) {
  const Painter::Zoom zoom(g, mZoom);
  const IRECT box = Box();
  // Only copies that lie whole pixels away are as good.
  const auto apart = [&](float a, float b) {
    // At a scale of 2, a shift of 10.5 is 21 whole pixels and the picture can be copied; 10.25 is
    // 20.5 pixels, and it must be painted again.
    const float pixels = (a - b) * g.Scale();
    return std::fabs(pixels - std::round(pixels)) > 0.03f;
  };
  if (std::exchange(mPictureIsOld, false)) {
    // Being dirty doesn't mean looking different. The picture is dropped only if the trace of
    // Paint differs from the last one.
    const uint64_t trace = g.TraceOf([&] { Paint(g, box); });
    if (std::exchange(mPictureTrace, trace) != trace) mPicture.reset();
  }
  const IRECT old = mPicture ? mPicture->Bounds() : IRECT{};
  if (!g.CheckLayer(mPicture) || apart(old.L, box.L) || apart(old.T, box.T) ||
      std::fabs(old.W() - box.W()) * g.Scale() > 0.03f || std::fabs(old.H() - box.H()) * g.Scale() > 0.03f) {
    g.StartLayer(this, box);
    Paint(g, box);
    mPicture = g.EndLayer();
  }
  g.DrawFittedLayer(mPicture, box);
}

bool Control::IsHit(float x, float y) const {
  // Hits works in the units of the box, IsOpenGround in those of the window.
  return Hits(Box(), Unzoomed(x), Unzoomed(y)) && (!mOnCanvas || mHost.IsOpenGround(x, y));
}

void Control::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  Card* card = mOnCanvas ? nullptr : CardBelow(*this, x, y);
  if (card) {
    card->OnMouseWheel(x, y, mod, d);
  } else {
    mHost.TurnWheel(x, y, mod, d);
  }
}

bool Control::OnTwoFingers(float dX, float dY) {
  if (!mOnCanvas) {
    Card* card = CardBelow(*this, mRECT.MidX(), mRECT.MidY());
    return card && card->OnTwoFingers(dX, dY);
  }
  // A movement of zero isn't passed on, but still counts as taken.
  if (dX != 0 || dY != 0) mHost.PullCanvas(dX, dY);
  return true;
}

void Control::OnMouseOver(float x, float y, const IMouseMod& mod) {
  mHost.hovered = WhatItIs();
  IControl::OnMouseOver(x, y, mod);
}

void Control::OnMouseOut() {
  // Another control may have entered its own mark already, and that one must stay.
  if (mHost.hovered == WhatItIs()) mHost.hovered = {};
  IControl::OnMouseOut();
}

Hovered Control::WhatItIs() const {
  if (GetTag() >= 0) return {Hovered::kControl, GetTag()};
  return GetParamIdx() >= 0 ? Hovered{Hovered::kParam, GetParamIdx()} : Hovered{};
}

void Control::Change(double value, const IMouseMod& mod) {
  SetValueFromUserInput(value);
  if (!mHost.ReachesAllBlocks(mod) || !Delegate()) return;
  // A parameter that belongs to no block has a negative block here, and the loop doesn't run. The
  // control's own block is skipped because it got the value above.
  const ParamPlace place = mHost.Params().PlaceOf(GetParamIdx());
  for (int block = 0; place.block >= 0 && block < kNumBlocks; ++block) {
    if (block == place.block) continue;
    const int sibling = mHost.NumberOf(block, place.param);
    Delegate()->SendParameterValueFromUI(sibling, GetValue());
    Delegate()->SendParameterValueFromDelegate(sibling, GetValue(), true);
  }
}

void Control::ChangeByWheel(double value, const IMouseMod& mod) {
  // Declared outside the condition so that it stays open until Change has sent all values.
  EditGesture edit;
  if (mHost.ReachesAllBlocks(mod) && Delegate()) edit = EditGesture(*Delegate(), GetParamIdx());
  Change(value, mod);
}

void Control::ChangeToDefault(const IMouseMod& mod) {
  // With all blocks reached, the others get this parameter's default too.
  SetValueToDefault();
  Change(GetValue(), mod);
}

}  // namespace controls
