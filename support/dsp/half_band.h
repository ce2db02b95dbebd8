#pragma once

#include <array>

#include "support/dsp/kaiser.h"

// The filter for half and twice the sample rate: every second weight is zero, the middle one a half. `Pairs`
// weights lie 1, 3, 5 ... samples to both sides of it.
template <int Pairs>
std::array<float, Pairs> HalfBandWeights(double window) {
  std::array<double, Pairs> weights;
  double sum = 0;
  for (int i = 0; i < Pairs; ++i) {
    const double x = 2 * i + 1;
    sum += weights[i] = Sinc(x / 2) * KaiserWindow(x / (2 * Pairs), window);
  }
  std::array<float, Pairs> result;
  for (int i = 0; i < Pairs; ++i) result[i] = static_cast<float>(weights[i] / sum / 4);
  return result;
}
