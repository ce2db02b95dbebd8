#pragma once

#include "instrument/synth/voice/vocoder.h"

struct VocoderFollower {
  float attack, release, smooth;  // what remains after one frame
  float* followed;
  float* smoothed;
};

struct VocoderKernel {
  // Levels of all bands for each frame.
  void (*Analyse)(const VocoderBands& bands, float tune, VocoderFilters& filters,
                  const VocoderFollower& follower, const float* signal, float (*levels)[kVocoderRow], int n);
  // The signal's bands, weighted and summed up.
  void (*Play)(const VocoderBands& bands, float tune, VocoderFilters& filters,
               const float (*levels)[kVocoderRow], float* signal, int n);
};
extern const VocoderKernel kVocoderBaseline, kVocoderAvx2;
