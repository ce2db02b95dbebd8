#pragma once

#include <array>

#include "instrument/numbers/param_ids.h"
#include "instrument/numbers/pedal_params.h"

// Which parameters follow links. Whatever a knob shows moving has to be heard, so only these are offered.

struct ParamRange {
  int first = 0, last = -1;
  constexpr bool Has(int param) const { return param >= first && param <= last; }
};

// Of a block, by BlockParam.
bool FollowsLinks(int blockParam);

// Where the knobs of the pedals lie in a product's list: one set of all kinds after the other.
using PedalKnobs = std::array<ParamRange, 2>;
inline constexpr PedalKnobs kVelmoraPedalKnobs{
    {{kFirstFXParam, kFirstFXParam + kFXParamsPerCopy - 1},
     {kFirstFXCopyParam, kFirstFXCopyParam + kFXCopies* kFXParamsPerCopy - 1}}};
// All but the voices of the chorus, which older sounds know, and the switch that turns the reverb's page.
constexpr bool PedalFollowsLinks(const ParamRange& sets, int param) {
  const int knob = (param - sets.first) % kFXParamsPerCopy;
  return sets.Has(param) && knob != PedalParam::kChorusVoices && knob != PedalParam::kReverbPage;
}
