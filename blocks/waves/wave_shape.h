#pragma once

#include <vector>

#include "instrument/synth/waves/custom_waveform.h"
#include "instrument/synth/waves/wave_generator.h"

namespace blocks {

// One cycle as the oscillator plays it, -1 to 1, at `count` places side by side. `pulseWidth` is the share
// that the first half takes. `drawn` is the wave that the user drew.
std::vector<float> WaveShape(Wave wave, double pulseWidth, int count, const CustomWaveform* drawn = nullptr);

}  // namespace blocks
