#pragma once

#include "instrument/synth/waves/custom_waveform.h"

namespace blocks {

// What an LFO's wave (LfoSettings::Wave) is worth after so many cycles, -1 to 1. Random waves look the same
// every time.
double LfoShape(int wave, double cycles, bool mirrored, const CustomWaveform& drawn);

}  // namespace blocks
