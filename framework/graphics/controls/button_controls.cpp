/*
 * Draws and runs two buttons: one that flips between 0 and 1 and stays there, and one that jumps
 * to 1 and falls back by itself. Both change their value on the press and then call
 * SetDirty(true), which sends it and runs the action. A value above 0.5 counts as down. OnResize
 * has to place the parts before Draw uses them, and the toggle draws its face before its text,
 * since the text colour depends on it.
 */
#include "framework/graphics/controls/button_controls.h"

#include "framework/graphics/faces.h"

namespace iplug::igraphics {
namespace {

constexpr int kFlashMilliseconds = 100;
constexpr float kMinHeightWithLabel = 40;  // below that, label and face would both be too small

}  // namespace

IVToggleControl::IVToggleControl(const IRECT& bounds, int paramIdx, const char* label, const IVStyle& style,
                                 const char* offText, const char* onText)
    : IControl(bounds, paramIdx), IVectorBase(label, style, false, true), mOffText(offText), mOnText(onText) {
  SetDblAsSingleClick(true);
}

IVToggleControl::IVToggleControl(const IRECT& bounds, ActionFunction action, const char* label,
                                 const IVStyle& style, const char* offText, const char* onText)
    : IVToggleControl(bounds, -1, label, style, offText, onText) {
  SetActionFunction(std::move(action));
}

void IVToggleControl::OnMouseDown(float, float, const IMouseMod&) {
  SetValue(GetValue() > 0.5 ? 0 : 1);
  SetDirty(true);
}

void IVToggleControl::OnResize() {
  PlaceParts(mRECT);
  // A control 39 units high gives all its height to the face. The widget's top then meets the
  // control's top, which is how Draw knows to leave out the label.
  if (mRECT.H() < kMinHeightWithLabel) mWidgetBounds = mRECT;
}

void IVToggleControl::Draw(IGraphics& g) {
  g.FillRect(mStyle.background, mRECT);
  mValueStr = GetValue() > 0.5 ? mOnText : mOffText;
  DrawWidget(g);
  if (mWidgetBounds.T > mRECT.T) DrawLabel(g);
  DrawValue(g, false);
}

void IVToggleControl::DrawFaceOf(IGraphics& g, bool on) {
  mFaceColor = on ? mStyle.pressed : mStyle.foreground;
  DrawFace(g, mWidgetBounds.Inset(1), mFaceColor,
           {.hovered = GetMouseIsOver(),
            .disabled = IsDisabled(),
            .shadow = mStyle.drawShadows,
            .radius = mStyle.roundness});
}

void IVToggleControl::DrawValue(IGraphics& g, bool) {
  if (!mStyle.showValue) return;
  const IColor color = TextOnFace(mFaceColor, mStyle.valueText.color, IsDisabled());
  g.DrawText(mStyle.valueText.WithColor(color), mValueStr, mWidgetBounds);
}

IVButtonControl::IVButtonControl(const IRECT& bounds, ActionFunction action, const char* label,
                                 const IVStyle& style, bool labelInButton, bool valueInButton, bool square)
    : IControl(bounds, -1, std::move(action)),
      IVectorBase(label, style, labelInButton, valueInButton),
      mSquare(square) {
  SetDblAsSingleClick(true);
}

void IVButtonControl::OnMouseDown(float, float, const IMouseMod&) {
  SetValue(1);
  // Runs before each frame and lets go through the virtual OnEndAnimation once 100 ms are over.
  // Pressing again before that starts the clock anew, so the button stays down longer.
  SetAnimation([](IControl* control) {
    if (control->GetAnimationProgress() >= 1) control->OnEndAnimation();
  });
  StartAnimation(kFlashMilliseconds);
  SetDirty(true);  // last: the action may remove this button
}

void IVButtonControl::OnEndAnimation() {
  // Stored without being sent: the base call redraws with SetDirty(false), so one press runs the
  // action once.
  SetValue(0);
  IControl::OnEndAnimation();
}

void IVButtonControl::OnResize() {
  PlaceParts(mRECT);
  if (mSquare) mWidgetBounds = mWidgetBounds.CentredSquare();
}

void IVButtonControl::Draw(IGraphics& g) {
  g.FillRect(mStyle.background, mRECT);
  DrawWidget(g);
  DrawLabel(g);
}

void IVButtonControl::DrawWidget(IGraphics& g) {
  const bool down = GetValue() > 0.5;
  DrawFace(g, mWidgetBounds.Inset(1), down ? mStyle.pressed : mStyle.foreground,
           {.hovered = GetMouseIsOver(),
            .pressed = down,
            .disabled = IsDisabled(),
            .shadow = mStyle.drawShadows,
            .radius = mStyle.roundness});
}

void IVButtonControl::DrawLabel(IGraphics& g) {
  if (!mStyle.showLabel || mLabelStr.empty()) return;
  if (!mLabelInWidget) return IVectorBase::DrawLabel(g);
  // Here the label lies on the face, so its colour follows the face's, which changes while the
  // button is down.
  const IColor face = GetValue() > 0.5 ? mStyle.pressed : mStyle.foreground;
  const IColor color = TextOnFace(face, mStyle.labelText.color, IsDisabled());
  g.DrawText(mStyle.labelText.WithColor(color), mLabelStr, mWidgetBounds);
}

}  // namespace iplug::igraphics
