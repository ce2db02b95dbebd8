/*
 * Shows a panel in the middle of the window with one knob each for pitch bend range and mod wheel
 * ratio, and their values as text below. Painting, knob places, clicks and hints all start from
 * Panel(), so they stay aligned at any window size. The texts are read from the parameters again
 * and again in IsDirty, so a value changed elsewhere is noticed too.
 */
#include "editor/cards/wheel_settings.h"

#include <algorithm>
#include <cmath>

#include "controls/knob.h"
#include "editor/services/tags.h"
#include "framework/graphics/faces.h"
#include "instrument/numbers/param_ids.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr float kWidth = 280, kHeight = 180, kKnob = 46;
constexpr IColor kPitch{255, 0, 230, 255}, kModulation{255, 255, 170, 70};

}  // namespace

void WheelSettingsOverlay::OnAttached() {
  mPitch = Add(new ModulatableKnob(mHost, {}, GlobalParam::kPitchBendRange, "", kPitch), Tag::kPitchRange);
  mModulation =
      Add(new ModulatableKnob(mHost, {}, GlobalParam::kModWheelRatio, "", kModulation), Tag::kModRatio);
}

IRECT WheelSettingsOverlay::Panel() const {
  const IRECT box = Box();
  // Keeps 15 units free on both sides when the window is small: a box 250 wide gives a panel of
  // 220, one of 400 gives the full 280.
  return IRECT::Around(box.MidX(), box.MidY(), std::min(box.W() - 30, kWidth),
                       std::min(box.H() - 30, kHeight));
}

void WheelSettingsOverlay::OnResize() {
  // The knobs exist only from OnAttached on, so an earlier resize has nothing to place.
  if (!mPitch) return;
  const IRECT panel = Panel();
  // The centres lie a quarter of the width from either side, at 70 and 210 in a full panel. A knob
  // reaches from 58 to 104 below the top, which leaves room for the value at 112.
  mPitch->Place(IRECT::Around(panel.L + panel.W() / 4, panel.T + 58 + kKnob / 2, kKnob, kKnob));
  mModulation->Place(IRECT::Around(panel.R - panel.W() / 4, panel.T + 58 + kKnob / 2, kKnob, kKnob));
}

std::string WheelSettingsOverlay::HintAt(float x, float y) const {
  return CloseBox().Contains(x, y) ? "Close: Return to the instrument."
                                   : "Wheel Settings: Adjust Pitch Bend range and Mod Wheel intensity.";
}

void WheelSettingsOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  // A click beside the panel closes the card just as the cross does; elsewhere in the panel it
  // does nothing.
  if (CloseBox().Contains(x, y) || !Panel().Contains(x, y)) Close();
}

void WheelSettingsOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Card::OnMouseOver(x, y, mod);
  Update(mOnClose, CloseBox().Contains(x, y));
}

void WheelSettingsOverlay::OnMouseOut() {
  Update(mOnClose, false);
  Card::OnMouseOut();
}

std::string WheelSettingsOverlay::Text(int param) const {
  const double value = Delegate()->GetParam(param)->Value();
  // The range is rounded to whole semitones for display only: 11.6 reads "12 st".
  return param == GlobalParam::kPitchBendRange ? std::to_string(std::lround(value)) + " st"
                                               : "x" + FixedText(value, 2);
}

bool WheelSettingsOverlay::IsDirty() {
  Update(mShown, Text(GlobalParam::kPitchBendRange) + Text(GlobalParam::kModWheelRatio));
  return Card::IsDirty();
}

void WheelSettingsOverlay::PaintContent(IGraphics& g, const IRECT& box) {
  const IRECT panel = Panel();
  g.FillRect({180, 10, 10, 15}, box);
  DrawCard(g, panel, {250, 22, 26, 38});
  g.DrawText({15, COLOR_WHITE, kBoldFont, EAlign::Near}, "WHEEL INTENSITY",
             {panel.L + 16, panel.T + 8, panel.R - 48, panel.T + 34});
  g.FillRect(look::kFrame, {panel.L + 12, panel.T + 36, panel.R - 12, panel.T + 37});
  const IRECT cross = IRECT::Around(CloseBox().MidX(), CloseBox().T + 20, 12, 12);
  const IColor color = mOnClose ? IColor{255, 255, 120, 120} : IColor{255, 200, 210, 225};
  g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 2);
  g.DrawLine(color, cross.L, cross.B, cross.R, cross.T, 2);

  const IRECT left{panel.L + 10, panel.T, panel.MidX() - 10, panel.B};
  const IRECT right{panel.MidX() + 10, panel.T, panel.R - 10, panel.B};
  // Draws one line of text, 18 high, at a distance from the panel's top.
  const auto line = [&](const IRECT& half, float top, IText text, const std::string& str) {
    g.DrawText(text, str, {half.L, panel.T + top, half.R, panel.T + top + 18});
  };
  line(left, 39, {12, kPitch, kBoldFont}, "PB RANGE");
  line(right, 39, {12, kModulation, kBoldFont}, "MW RATIO");
  line(left, 112, {13, {255, 200, 235, 255}, kBoldFont}, Text(GlobalParam::kPitchBendRange));
  line(right, 112, {13, {255, 255, 220, 160}, kBoldFont}, Text(GlobalParam::kModWheelRatio));
}

}  // namespace editor
