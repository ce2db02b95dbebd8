#pragma once

#include <cmath>

// A filter section with two poles and two zeros, for gains in certain bands: a0 is 1. `w` is the corner or
// centre in radians per frame, `gain` the gain in dB; `alpha` says how wide or steep (sin(w) / 2Q for a
// quality Q).
struct Biquad {
  double b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;

  static Biquad LowShelf(double w, double gain, double alpha) {
    return Shelf(std::cos(w), std::pow(10, gain / 40), alpha);
  }
  // The same shape seen from the other end: every second coefficient changes its sign.
  static Biquad HighShelf(double w, double gain, double alpha) {
    Biquad shelf = Shelf(-std::cos(w), std::pow(10, gain / 40), alpha);
    shelf.b1 = -shelf.b1;
    shelf.a1 = -shelf.a1;
    return shelf;
  }
  static Biquad Peak(double w, double gain, double alpha) {
    const double a = std::pow(10, gain / 40);
    const double a0 = 1 + alpha / a, both = -2 * std::cos(w) / a0;
    return {(1 + alpha * a) / a0, both, (1 - alpha * a) / a0, both, (1 - alpha / a) / a0};
  }

 private:
  static Biquad Shelf(double cosine, double a, double alpha) {
    const double up = a + 1, down = a - 1, width = 2 * std::sqrt(a) * alpha;
    const double a0 = up + down * cosine + width;
    return {a * (up - down * cosine + width) / a0, 2 * a * (down - up * cosine) / a0,
            a * (up - down * cosine - width) / a0, -2 * (down + up * cosine) / a0,
            (up + down * cosine - width) / a0};
  }
};
