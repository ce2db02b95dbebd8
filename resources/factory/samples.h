#pragma once

#include <string>
#include <vector>

// The factory samples: mono, 44.1 kHz, worked out from formulas. Pitched ones sound 261.63 Hz, which is key
// 60, but for those that come in several registers; those whose names end in "Loop" have no seam.
struct FactorySample {
  std::string name;  // of its file
  std::vector<float> samples;
};
inline constexpr double kFactorySampleRate = 44100;
inline constexpr double kCountingTempo = 100;  // at which "Counting.wav" lasts a bar
std::vector<FactorySample> MakeFactorySamples();

// Its parts.
std::vector<FactorySample> MakeDrumSamples();
std::vector<FactorySample> MakeStringSamples();
std::vector<FactorySample> MakeStillSamples();
std::vector<FactorySample> MakeStruckSamples();
