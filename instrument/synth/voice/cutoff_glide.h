#pragma once

#include "instrument/synth/piece.h"

// The steep filter rings when its cutoff jumps. This keeps up with slow changes at once and takes a few
// milliseconds for jumps, more for low cutoffs. Works in octaves.
class CutoffGlide {
 public:
  void Reset() { mSet = false; }
  void Process(float* octaves, double sampleRate, int n);

 private:
  bool mSet = false;
  float mNow = 0, mLast = 0, mLastStep = 0;
};
