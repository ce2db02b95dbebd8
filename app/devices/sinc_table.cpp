/*
 * Computes once the weights that rebuild a signal between its samples: a sinc under a Kaiser
 * window, in one row of taps for each phase between two samples. Weights then only blends two
 * neighbouring rows, so reading needs no sines or Bessel series.
 */
#include "app/devices/sinc_table.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The modified Bessel function of order 0, for the Kaiser window.
double Bessel0(double x) {
  double sum = 1, term = 1;
  for (int i = 1; term > sum * 1e-12; ++i) {
    term *= x * x / (4.0 * i * i);
    sum += term;
  }
  return sum;
}

constexpr double kWindow = 8.0;  // some 80 dB
constexpr double kEdge = 0.92;   // of the highest frequency, where the fall is half way down

}  // namespace

// One row more than there are phases, since Weights also reads the row after the last phase, 511.
SincTable::SincTable(double scale) : mRows((kPhases + 1) * kTaps) {
  const double cutoff = kEdge * std::min(scale, 1.0);
  for (int phase = 0; phase <= kPhases; ++phase) {
    float* row = &mRows[static_cast<size_t>(phase * kTaps)];
    double sum = 0;
    double weights[kTaps];
    for (int tap = 0; tap < kTaps; ++tap) {
      const double x = tap - (kReach - 1) - static_cast<double>(phase) / kPhases;
      const double place = std::min(std::abs(x) / kReach, 1.0);
      const double angle = std::numbers::pi * cutoff * x;
      weights[tap] = (std::abs(angle) < 1e-9 ? 1.0 : std::sin(angle) / angle) *
                     Bessel0(kWindow * std::sqrt(1 - place * place));
      sum += weights[tap];
    }
    // Each row adds up to 1, so a constant signal keeps its level at any fraction.
    for (int tap = 0; tap < kTaps; ++tap) row[tap] = static_cast<float>(weights[tap] / sum);
  }
}

void SincTable::Weights(double fraction, float* weights) const {
  const double place = fraction * kPhases;
  const int phase = std::min(static_cast<int>(place), kPhases - 1);
  const float blend = static_cast<float>(place - phase);
  const float* row = &mRows[static_cast<size_t>(phase * kTaps)];
  for (int tap = 0; tap < kTaps; ++tap) weights[tap] = row[tap] + (row[tap + kTaps] - row[tap]) * blend;
}
