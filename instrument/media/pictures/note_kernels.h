#pragma once

// Four waves side by side. The next value of each is factor * wave - before: a sine that needs no sine.
constexpr int kWaveLanes = 4;
struct WaveState {
  double wave[kWaveLanes], before[kWaveLanes], factor[kWaveLanes];
};

// Adds waves to the sums, one for each frame. Levels start between those of two columns and go on in a line.
struct WaveStretch {
  WaveState* states;
  int count;
  const float *levels, *nextLevels;  // of each wave
  double start, step;                // place between the columns, and how far it moves in a frame
  double (*sums)[kWaveLanes];
  int frames;
};

// Two instruction sets, one result: see support/dsp/lanes.h.
void AddWavesBaseline(const WaveStretch& stretch);
void AddWavesAvx2(const WaveStretch& stretch);
