#pragma once

#include "support/dsp/filter.h"

// How strongly the filter lets each frequency through, for displays. It isn't worked out from textbook
// formulas but from the running filter itself: one step from every possible state tells all that it does to
// quiet signals, whatever its structure. [not the audio thread]
class FilterSmallSignalResponse {
 public:
  // Cutoff and resonance as ConditionFilter left them.
  FilterSmallSignalResponse(const FilterSetup& setup, float cutoff, float resonance);

  double Magnitude(double hertz) const;

 private:
  static constexpr int kMost = FilterState::kMaxValues;

  void Simplify();

  // next state = mStep * state + mInput * input; output = mOutput * state + mDirect * input
  double mSampleRate;
  int mSize = 0;
  double mStep[kMost][kMost] = {}, mInput[kMost] = {}, mOutput[kMost] = {}, mDirect = 1;
};
