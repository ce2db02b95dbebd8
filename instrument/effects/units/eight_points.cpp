/*
 * Fills, once, the shared table of windowed sinc weights; each row sums to 1, so a steady level
 * passes unchanged.
 */
#include "instrument/effects/units/eight_points.h"

#include <cmath>
#include <numbers>

const EightPoints& EightPoints::Get() {
  static const EightPoints points;
  return points;
}

EightPoints::EightPoints() {
  // One row more than there are phases: Products blends each row with the next.
  for (int phase = 0; phase <= kPhases; ++phase) {
    double sum = 0;
    for (int i = 0; i < 8; ++i) {
      const double x = 4 - i - static_cast<double>(phase) / kPhases;
      const double angle = std::numbers::pi * x, window = std::cos(std::numbers::pi * x / 9);
      mRows[phase][i] = (std::abs(x) < 1e-9 ? 1 : std::sin(angle) / angle) * window * window;
      sum += mRows[phase][i];
    }
    for (double& weight : mRows[phase]) weight /= sum;
  }
}
