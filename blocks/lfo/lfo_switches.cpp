#include "blocks/lfo/lfo_switches.h"

#include <cmath>

#include "controls/text.h"
#include "framework/graphics/faces.h"
#include "instrument/numbers/block_params.h"

namespace blocks {

using P = BlockParam;

LfoSyncSwitch::LfoSyncSwitch(const Services& services, const IRECT& box, int block, int lfo)
    : ToggleControl(services.host, box, services.host.NumberOf(block, P::Lfo(lfo, P::kLfoSync)),
                    {"Hz", "Sync"}),
      mLfo(LinkSource::Lfo(block, lfo)) {
  SetLampParam(-1);
}

bool LfoSyncSwitch::IsDirty() {
  const double lit = mHost.LiveValue(mLfo, GetParamIdx()) > 0 ? 1 : 0;
  if (lit != GetValue(1)) SetValueFromDelegate(lit, 1);
  return ToggleControl::IsDirty();
}

LFORetrigToggleButton::LFORetrigToggleButton(const Services& services, const IRECT& box, int block, int lfo)
    : ToggleControl(services.host, box, services.host.NumberOf(block, P::Lfo(lfo, P::kLfoRetrig)),
                    {"Retrig", "Retrig"}) {}

void LFORetrigToggleButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Change(std::fmod(std::round(2 * GetValue()) + 1, 3) / 2, mod);
}

void LFORetrigToggleButton::Paint(IGraphics& g, const IRECT& box) {
  ToggleControl::Paint(g, box);
  if (GetValue() < 0.75) return;
  const IRECT face = IRECT{box.L, box.T, box.R - kLamp, box.B}.Inset(1);
  constexpr IColor kOwn{255, 185, 164, 252};
  DrawFace(g, face, kOwn, {.hovered = GetMouseIsOver()});
  DrawFittedText(g, {14, COLOR_BLACK, kBoldFont}, "P.Rate", face.Inset(3, 0));
}

}  // namespace blocks
