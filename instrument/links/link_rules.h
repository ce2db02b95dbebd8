#pragma once

#include <array>

#include "instrument/numbers/param_ids.h"

// Which parameters follow links. Whatever a knob shows moving has to be heard, so only these are offered.

struct ParamRange {
  int first = 0, last = -1;
  constexpr bool Has(int param) const { return param >= first && param <= last; }
};

// Of a block, by BlockParam.
bool FollowsLinks(int blockParam);

// Where the knobs of the pedals lie in a product's list.
using PedalKnobs = std::array<ParamRange, 2>;
inline constexpr PedalKnobs kVelmoraPedalKnobs{{{2214, 2269}, {2473, 2864}}};
