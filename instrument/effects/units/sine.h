#pragma once

#include <algorithm>
#include <cmath>

// The sine of a phase that counts turns, from 0 to 1. Within 1e-9, and several times faster than std::sin.
inline double SineOfTurn(double phase) {
  double x = 0.25 - std::abs(phase - 0.25);  // the first quarter and its mirror images
  x = std::max(x, -0.5 - x) * 6.283185307179586;
  const double s = x * x;
  const double series =
      -1.0 / 6 +
      s * (1.0 / 120 + s * (-1.0 / 5040 + s * (1.0 / 362880 + s * (-1.0 / 39916800 + s / 6227020800))));
  return x + x * s * series;
}
