/*
 * Draws a knob from the control's normalized value and keeps track of whether it is held. Press
 * and release set mMouseDown in the base, and DrawWidget reads it to light the knob. OnResize
 * places the parts that the hit test and the drawing both use, so it has to run before either.
 * Drags are left to subclasses.
 */
#include "framework/graphics/controls/knob_control.h"

#include <cmath>

#include "framework/graphics/faces.h"

namespace iplug::igraphics {

void IKnobControlBase::OnMouseDown(float, float, const IMouseMod&) {
  mMouseDown = true;
  SetDirty(false);
}

void IKnobControlBase::OnMouseUp(float, float, const IMouseMod&) {
  mMouseDown = false;
  SetDirty(false);
}

void IKnobControlBase::OnTouchCancelled(float, float, const IMouseMod&) {
  mMouseDown = false;
  SetDirty(false);
}

void IKnobControlBase::OnMouseDblClick(float, float, const IMouseMod&) {
  SetValueToDefault();
  // True here, false in the handlers above: this time the value changes, not just the look.
  SetDirty(true);
}

IVKnobControl::IVKnobControl(const IRECT& bounds, int paramIdx, const char* label, const IVStyle& style,
                             bool valueIsEditable, bool valueInWidget, float angle1, float angle2,
                             float anchorAngle, EDirection direction, double gearing, float trackSize)
    : IKnobControlBase(bounds, paramIdx, direction, gearing),
      IVectorBase(label, style, false, valueInWidget),
      mValueIsEditable(valueIsEditable),
      mAngle1(angle1),
      mAngle2(angle2),
      mAnchorAngle(anchorAngle),
      mTrackSize(trackSize) {}

void IVKnobControl::OnResize() {
  PlaceParts(mRECT);
  // The knob is a circle, so its place shrinks to a square; label and value keep theirs.
  mWidgetBounds = mWidgetBounds.CentredSquare();
}

void IVKnobControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // A press on the value opens a text entry and skips the base, so the knob doesn't light up as
  // held. Without a parameter the press goes to the knob.
  if (mValueIsEditable && mStyle.showValue && mValueBounds.Contains(x, y) && GetParam()) {
    const std::string text = GetParam()->DisplayText();
    return Graphics()->CreateTextEntry(*this, mStyle.valueText, mValueBounds, text.c_str());
  }
  IKnobControlBase::OnMouseDown(x, y, mod);
}

void IVKnobControl::Draw(IGraphics& g) {
  if (const IParam* param = GetParam()) {
    mValueStr = param->DisplayText(param->FromNormalized(GetValue()));
    if (*param->GetLabel()) mValueStr = mValueStr + " " + param->GetLabel();
  }
  g.FillRect(mStyle.background, mRECT);
  DrawWidget(g);
  DrawLabel(g);
  DrawValue(g, false);
}

void IVKnobControl::DrawWidget(IGraphics& g) {
  // Linear between the end angles: with -135 and 135, a value of 0.75 gives -135 + 0.75 * 270 =
  // 67.5 degrees.
  const float angle = mAngle1 + static_cast<float>(GetValue()) * (mAngle2 - mAngle1);
  DrawKnob(g, mWidgetBounds,
           {.color = mStyle.foreground,
            .from = mAngle1,
            .to = mAngle2,
            .anchor = mAnchorAngle,
            .angle = angle,
            .track = mTrackSize,
            .shadow = mStyle.drawShadows,
            .lit = mMouseDown || GetMouseIsOver(),
            .disabled = IsDisabled()});
}

}  // namespace iplug::igraphics
