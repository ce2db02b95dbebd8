/*
 * Supplies the ideal low-pass curve and the window that fades it out, the latter from a power
 * series summed until its terms no longer matter.
 */
#include "support/dsp/kaiser.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The modified Bessel function of order 0.
double Bessel0(double x) {
  double sum = 1, term = 1;
  for (int i = 1; term > sum * 1e-12; ++i) {
    term *= x * x / (4.0 * i * i);
    sum += term;
  }
  return sum;
}

}  // namespace

double Sinc(double x) {
  // Whole numbers give exactly 0, or 1 at zero, without rounding residue or a division by zero.
  if (x == std::round(x)) return x == 0;
  return std::sin(std::numbers::pi * x) / (std::numbers::pi * x);
}

double KaiserWindow(double place, double shape) {
  const double x = std::min(std::abs(place), 1.0);
  return Bessel0(shape * std::sqrt(1 - x * x)) / Bessel0(shape);
}
