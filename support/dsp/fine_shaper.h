#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "support/dsp/half_band.h"

// Bends a signal by a curve, one frame at a time, and leaves out the false partials that a bent signal folds
// back into hearing: it works at twice the rate, and takes the mean of the curve from one value to the next.
class FineShaper {
 public:
  static constexpr int kPairs = 8;
  static constexpr int kDelay = 2 * kPairs - 1;  // frames

  static const std::array<float, kPairs>& Weights() {
    static const std::array<float, kPairs> weights = HalfBandWeights<kPairs>(7);
    return weights;
  }

  // A curve at some place.
  struct Point {
    double x = 0, value = 0, integral = 0;
  };

  // As if x had come for ever.
  template <class Curve>
  void Begin(double x, const Curve& curve) {
    mInput.Fill(x);
    mLast = curve(x);
    mWhole.Fill(mLast.value);
    mBetween.Fill(mLast.value);
  }
  template <class Curve>
  double Process(double x, const Curve& curve) {
    const auto& weights = Weights();
    const double* const in = mInput.Push(x);
    double between = 0;
    for (int k = 0; k < kPairs; ++k) between += 2 * weights[k] * (in[kPairs - 1 - k] + in[kPairs + k]);
    const double* const whole = mWhole.Push(Mean(curve(in[kPairs - 1])));
    const double* const halves = mBetween.Push(Mean(curve(between)));
    double sum = 0.5 * whole[kPairs];
    for (int k = 0; k < kPairs; ++k) sum += weights[k] * (halves[kPairs - 1 - k] + halves[kPairs + k]);
    return sum;
  }

 private:
  // The last 16 values, the oldest first.
  class Past {
   public:
    void Fill(double x) { std::fill_n(mValues, 4 * kPairs, x); }
    const double* Push(double x) {
      mValues[mNext] = mValues[mNext + 2 * kPairs] = x;
      mNext = (mNext + 1) % (2 * kPairs);
      return mValues + mNext;
    }

   private:
    double mValues[4 * kPairs] = {};
    int mNext = 0;
  };

  double Mean(const Point& now) {
    const double way = now.x - mLast.x;
    const double mean =
        std::abs(way) < 1e-5 ? 0.5 * (now.value + mLast.value) : (now.integral - mLast.integral) / way;
    mLast = now;
    return mean;
  }

  Past mInput, mWhole, mBetween;
  Point mLast;
};
