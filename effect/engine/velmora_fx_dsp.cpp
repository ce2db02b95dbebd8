#include "effect/engine/velmora_fx_dsp.h"

#include <cmath>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/arpeggiator/arp_settings.h"

namespace velmora_fx {

using P = BlockParam;

VelmoraFXDSP<double>::VelmoraFXDSP(VelmoraDSP<double>& block) : mBlock(block) {
  mBlock.SetParam(P::kCrushMix, 100);  // the effect has no knob for it
  SendArpRate();
}

void VelmoraFXDSP<double>::SetParam(int param, double value) {
  constexpr double kQuietest = -90;
  switch (param) {
    case P::kDFM:
    case P::kAM:
    case P::kSendTo:
    case P::kBlend:
      return;  // routes
    case P::kSolo:
      mIsSolo = value > 0.5;
      return;
    case P::kOscOn:
      mIsOn = value > 0.5;
      break;
    case P::kFXOn:
      mHasEffects = value > 0.5;
      break;
    case P::kCrushMix:  // here it's the gate
      mGateLevel = value;
      break;
    case P::kArpRate:
      mArpRate = value;
      return SendArpRate();
    case P::kArpSync:
      mArpSyncs = value > 0.5;
      SendArpRate();
      break;
    case P::kArpRetrig:
      value = value > 0.5 ? ArpSettings::kKey : ArpSettings::kTransport;
      break;
    default:
      break;
  }
  mGate = mHasEffects && mGateLevel > kQuietest ? static_cast<float>(std::pow(10, mGateLevel / 20)) : 0;
  if (param != P::kCrushMix) mBlock.SetParam(param, value);
}

// In time with the song, a rate chooses a note value by its place on the knob, and the knobs end differently.
void VelmoraFXDSP<double>::SendArpRate() {
  constexpr double kLeast = 0.1, kRange = 500, kInstrumentsRange = 1000;
  const double place = std::log(std::max(mArpRate, kLeast) / kLeast) / std::log(kRange);
  mBlock.SetParam(P::kArpRate, mArpSyncs ? kLeast * std::pow(kInstrumentsRange, place) : mArpRate);
}

}  // namespace velmora_fx
