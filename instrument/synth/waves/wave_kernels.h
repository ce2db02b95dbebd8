#pragma once

#include "instrument/synth/waves/wave_generator.h"

// The tables as plain pointers, for code that may call no function of ours.
struct WaveBankView {
  const WaveBank::Entry* entries = nullptr;
  float lowest = 0, rowsPerOctave = 1, rows = 1;
};
struct WaveTablesView {
  WaveBankView saw, parabola, drawn;
  const float* harmonics = nullptr;
};
WaveBankView ViewOf(const WaveBank& bank);

using WaveKernel = void(const WaveTablesView& tables, const WaveRequest& request, WavePart* parts, int count,
                        float* left, float* right, int frames);

// What renders up to kMostWaveFrames frames of a wave; null when it has no pitch. Both sound the same.
inline constexpr int kMostWaveFrames = 128;
WaveKernel* FindWaveBaseline(Wave wave, bool bent, bool steep);
WaveKernel* FindWaveAvx2(Wave wave, bool bent, bool steep);

// Only for kSine to kExpRampDown.
using PlainWaveKernel = void(float* row, int n);
PlainWaveKernel* FindPlainWaveBaseline(Wave wave);
PlainWaveKernel* FindPlainWaveAvx2(Wave wave);
