#pragma once

#include "support/dsp/quick_half_band.h"

// Bends a signal by a curve, one frame at a time, and leaves out the false partials that a bent signal folds
// back into hearing: it works at twice the rate, and takes the mean of the curve from one value to the next.
// That takes 2.6 frames for low tones, and 3.2 at 15 kHz.
class FineShaper {
 public:
  // A curve at some place.
  struct Point {
    double x = 0, value = 0, integral = 0;
  };
  // As if x had come for ever.
  template <class Curve>
  void Begin(double x, double bias, double gain, const Curve& curve) {
    mLast = curve((x + bias) * gain);
    mUp.Fill(x);
    mBent.Fill(mLast.value);
  }
  // Another curve takes over, as if it had been there before: integrals of two curves have nothing to do with
  // each other. Returns how far the sound leaps.
  template <class Curve>
  double Become(const Curve& curve) {
    const double before = mLast.value;
    mLast = curve(mLast.x);
    mBent.Shift(mLast.value - before);
    return mLast.value - before;
  }
  template <class Curve>
  double Process(double x, double bias, double gain, const Curve& curve) {
    double first, second;
    mUp.Split(x, first, second);
    first = Mean(curve((first + bias) * gain));
    second = Mean(curve((second + bias) * gain));
    return mBent.Join(first, second);
  }

 private:
  double Mean(const Point& now) {
    const double way = now.x - mLast.x;
    const double mean =
        std::abs(way) < 1e-5 ? 0.5 * (now.value + mLast.value) : (now.integral - mLast.integral) / way;
    mLast = now;
    return mean;
  }

  QuickHalfBand mUp, mBent;
  Point mLast;
};
