/*
 * Keeps the state that controls have in common: two rectangles, values from 0 to 1 with their
 * parameter bindings, a redraw flag and an animation clock. User input, changes from the delegate
 * and defaults all pass through SetValue, which only stores; the callers differ in what follows, a
 * redraw alone or also the sending through mGraphics. Until mGraphics and mDelegate are set,
 * values can be stored, but nothing is sent and no parameter is found.
 */
#include "framework/graphics/control.h"

#include <cmath>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

IControl::IControl(const IRECT& bounds, int paramIdx, ActionFunction action)
    : mRECT(bounds), mTargetRECT(bounds), mValues(1), mActionFunction(std::move(action)) {
  mValues[0].paramIdx = paramIdx;
}

void IControl::OnMouseOver(float, float, const IMouseMod&) {
  if (mMouseIsOver) return;
  mMouseIsOver = true;
  SetDirty(false);
}

void IControl::OnMouseOut() {
  mMouseIsOver = false;
  SetDirty(false);
}

void IControl::OnPopupMenuSelection(IPopupMenu* menu, int valIdx) {
  const IParam* param = GetParam(valIdx);
  if (!menu || !param || menu->GetChosenItemIdx() < 0) return;
  // The item index counts whole steps from the parameter's minimum: with a minimum of 2, item 3
  // stands for 5, which is then normalized.
  SetValueFromUserInput(param->ToNormalized(param->GetMin() + menu->GetChosenItemIdx()), valIdx);
}

void IControl::SetDirty(bool triggerAction, int valIdx) {
  mDirty.store(true, std::memory_order_relaxed);
  if (triggerAction && mGraphics) mGraphics->SendValuesOf(*this, valIdx);
}

void IControl::Hide(bool hide) {
  mHidden = hide;  // the next frame sees it; what the control shows is as before
  if (hide && mGraphics) mGraphics->OnControlHidden(*this);
}

void IControl::SetDisabled(bool disable) {
  mDisabled = disable;
  SetDirty(false);
}

void IControl::SetIgnoreMouse(bool ignore) {
  mIgnoreMouse = ignore;
}

void IControl::OnEndAnimation() {
  SetAnimation(nullptr);
  // mAnimated went down with the function, so the final state needs its own request to be drawn.
  SetDirty(false);
}

void IControl::StartAnimation(int milliseconds) {
  mAnimationStart = mGraphics ? mGraphics->Now() : 0;
  mAnimationSeconds = milliseconds / 1000.0;
}

double IControl::GetAnimationProgress() const {
  // Unattached or without a duration it counts as finished, which also keeps the division from a
  // zero.
  if (!mGraphics || mAnimationSeconds <= 0) return 1;
  return (mGraphics->Now() - mAnimationStart) / mAnimationSeconds;
}

void IControl::SetValue(double value, int valIdx) {
  // std::clamp would let a NaN through, so what isn't finite is dropped and the old value stays;
  // 1.7 becomes 1.
  if (HasVal(valIdx) && std::isfinite(value)) mValues[valIdx].value = std::clamp(value, 0.0, 1.0);
}

void IControl::SetValueFromDelegate(double value, int valIdx) {
  SetValue(value, valIdx);
  SetDirty(false);
}

void IControl::SetValueFromUserInput(double value, int valIdx) {
  SetValue(value, valIdx);
  SetDirty(true, valIdx);
}

void IControl::SetValueToDefault(int valIdx) {
  for (int i = 0; i < NVals(); ++i) {
    const IParam* param = valIdx < 0 || valIdx == i ? GetParam(i) : nullptr;
    if (param) SetValue(param->ToNormalized(param->GetDefault()), i);
  }
}

void IControl::Place(const IRECT& bounds) {
  mRECT = mTargetRECT = bounds;
  mMouseIsOver = false;
  OnResize();
  SetDirty(false);
}

void IControl::SetNVals(int count) {
  mValues.resize(static_cast<size_t>(std::max(count, 0)));
}

void IControl::SetParamIdx(int paramIdx, int valIdx) {
  if (!HasVal(valIdx) || mValues[valIdx].paramIdx == paramIdx) return;
  mValues[valIdx].paramIdx = paramIdx;
  if (mGraphics) mGraphics->OnBindingChanged();
  SetDirty(false);
}

const IParam* IControl::GetParam(int valIdx) const {
  return mDelegate ? mDelegate->GetParam(GetParamIdx(valIdx)) : nullptr;
}

bool IControl::IsBound() const {
  for (const Value& value : mValues) {
    if (value.paramIdx >= 0) return true;
  }
  return false;
}

}  // namespace iplug::igraphics
