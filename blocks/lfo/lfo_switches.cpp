/*
 * A toggle for an LFO's sync parameter that polls the LFO's live value and lights its lamp while
 * that is above zero.
 */
#include "blocks/lfo/lfo_switches.h"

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
  // Value 0 is the switch, value 1 its lamp.
  if (lit != GetValue(1)) SetValueFromDelegate(lit, 1);
  return ToggleControl::IsDirty();
}

}  // namespace blocks
