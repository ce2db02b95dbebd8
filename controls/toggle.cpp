/*
 * Draws a switch from its value and changes it on a press. The face shows the first value; the
 * lamp shows the last one, which is the same until SetLampParam adds a second.
 */
#include "controls/toggle.h"

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace controls {
namespace {

constexpr IColor kLit{255, 50, 200, 100};
constexpr float kLampRadius = 5;

}  // namespace

ToggleControl::ToggleControl(Host& host, const IRECT& box, int param, Looks looks)
    : Control(host, box, param), mLooks(std::move(looks)) {
  SetDblAsSingleClick(true);
}

void ToggleControl::SetLampParam(int param) {
  // The second value has to exist before a parameter can be bound to it at index 1.
  SetNVals(2);
  SetParamIdx(param, 1);
}

void ToggleControl::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mPress) {
    // The function gets the state that is asked for, the opposite of the present one. The value
    // isn't touched here, so whoever set the function has to see to that.
    mPress(GetValue() < 0.5);
  } else {
    Flip(mod);
  }
}

void ToggleControl::Paint(IGraphics& g, const IRECT& box) {
  const bool on = GetValue() > 0.5;
  const IRECT face = (mLooks.lamp ? IRECT{box.L, box.T, box.R - kLamp, box.B} : box).Inset(1);
  const IColor color = on ? look::kFaceOn : look::kFace;
  DrawFace(g, face, color, {.hovered = GetMouseIsOver(), .disabled = IsDisabled()});
  const IText text{mLooks.textSize, TextOnFace(color, COLOR_BLACK, IsDisabled()), kBoldFont};
  DrawFittedText(g, text, on ? mLooks.on : mLooks.off, face.Inset(3, 0));
  if (!mLooks.lamp) return;
  const bool isLit = GetValue(NVals() - 1) > 0;  // of three places, the second one counts as on
  DrawLamp(g, box.R - kLamp / 2 - 1, box.MidY(), kLampRadius, kLit, isLit);
}

}  // namespace controls
