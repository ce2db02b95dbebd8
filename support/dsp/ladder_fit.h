#pragma once

// The ladder sounds as it does with 96,000 steps a second: twice for each frame at 48 kHz. With more or fewer
// steps its loop turns half round at another frequency, and misses another part of its gain there. These
// factors bring both back. They are polynomials of the cutoff's share of kHighest.
struct LadderFit {
  static constexpr int kTerms = 7;
  static constexpr float kSteps = 96000, kHighest = 21600;

  float step[kTerms] = {1};      // for the tuning of a step
  float feedback[kTerms] = {1};  // for the amount that is fed back
};

// [audio thread] Each number of steps is worked out once, in less than a tenth of a millisecond.
LadderFit FitLadder(float stepsPerSecond);
