/*
 * Fills one row of weights for each of 513 fractions from 0 to 1; the last row is there so that
 * Weights can blend row 511 with a next one.
 */
#include "support/dsp/sinc_table.h"

#include <algorithm>
#include <cmath>

#include "support/dsp/kaiser.h"

template <int kReach_>
SincTable<kReach_>::SincTable(double cutoff, double window) : mRows((kPhases + 1) * kTaps) {
  for (int phase = 0; phase <= kPhases; ++phase) {
    float* row = &mRows[static_cast<size_t>(phase * kTaps)];
    double sum = 0;
    double weights[kTaps];
    for (int tap = 0; tap < kTaps; ++tap) {
      const double x = tap - (kReach - 1) - static_cast<double>(phase) / kPhases;
      weights[tap] = Sinc(cutoff * x) * KaiserWindow(x / kReach, window);
      sum += weights[tap];
    }
    // Each row adds up to 1, so that a constant signal keeps its level at every fraction.
    for (int tap = 0; tap < kTaps; ++tap) row[tap] = static_cast<float>(weights[tap] / sum);
  }
}

template class SincTable<8>;
template class SincTable<32>;

const SampleSinc& GetSampleSinc() {
  static const SampleSinc table(1, 9);
  return table;
}
