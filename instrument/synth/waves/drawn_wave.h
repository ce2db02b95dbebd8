#pragma once

#include <memory>

#include "instrument/synth/waves/custom_waveform.h"
#include "instrument/synth/waves/wave_tables.h"

// A wave that the user drew, ready to be played.
struct DrawnWave {
  CustomWaveform shape;
  std::shared_ptr<const WaveBank> bank;  // for oscillators; LFOs read the table
};
