#pragma once

#include <array>
#include <cmath>
#include <numbers>

// Twice the sample rate and back with hardly any delay: two chains of all-pass sections, one for every second
// sample. What would fold back below 21 kHz, at 48 kHz, is 80 dB down. Phases turn near that limit.
class QuickHalfBand {
 public:
  static constexpr int kSections = 6;

  // By how many frames of the lower rate sound comes late.
  static double Delay() {
    double delay = 0;
    for (int i = 1; i < kSections; i += 2) delay += (1 - Coefficients()[i]) / (1 + Coefficients()[i]);
    return delay;
  }

  // As if x had come for ever.
  void Fill(double x) {
    for (Section& section : mSections) section = {x, x};
  }
  // Gives the two samples that a frame becomes.
  void Split(double x, double& first, double& second) {
    first = Run(0, x);
    second = Run(1, x);
  }
  // Makes one frame of two.
  double Join(double first, double second) { return 0.5 * (Run(0, second) + Run(1, first)); }

  // An elliptic half-band filter, by its usual series.
  static const std::array<double, kSections>& Coefficients() {
    static const std::array<double, kSections> all = [] {
      constexpr double kTransition = 0.05, kPi = std::numbers::pi;  // of the higher rate
      constexpr int kOrder = 2 * kSections + 1;
      const double edge = std::tan((1 - 2 * kTransition) * kPi / 4), k = edge * edge;
      const double root = std::pow(1 - k * k, 0.25), e = 0.5 * (1 - root) / (1 + root), e4 = e * e * e * e;
      const double q = e * (1 + e4 * (2 + e4 * (15 + 150 * e4)));
      std::array<double, kSections> result;
      for (int c = 1; c <= kSections; ++c) {
        double above = 0, below = 0.5;
        for (int i = 0, sign = 1; i < 12; ++i, sign = -sign) {
          above += sign * std::pow(q, i * (i + 1)) * std::sin((2 * i + 1) * c * kPi / kOrder);
          if (i > 0) below += sign * std::pow(q, i * i) * std::cos(2 * i * c * kPi / kOrder);
        }
        const double w = above * std::pow(q, 0.25) / below, ww = w * w;
        const double x = std::sqrt((1 - ww * k) * (1 - ww / k)) / (1 + ww);
        result[c - 1] = (1 - x) / (1 + x);
      }
      return result;
    }();
    return all;
  }

 private:
  struct Section {
    double x = 0, y = 0;
  };
  double Run(int first, double x) {
    for (int i = first; i < kSections; i += 2) {
      Section& s = mSections[i];
      const double y = (x - s.y) * mCoefficients[i] + s.x;
      s = {x, y};
      x = y;
    }
    return x;
  }

  std::array<double, kSections> mCoefficients = Coefficients();
  std::array<Section, kSections> mSections{};
};
