#pragma once

#include <complex>
#include <functional>
#include <numbers>
#include <utility>
#include <vector>

#include "samples.h"

// What the factory samples are worked out with.

using Samples = std::vector<float>;

inline constexpr double kMiddleC = 261.6255653;
inline constexpr double kTurn = 2 * std::numbers::pi;

Samples Make(double seconds, const std::function<double(double t)>& sample);

// As loud as can be told from its peak, with short fades at both ends.
Samples Finished(Samples samples, double peak = 0.9, double fadeIn = 0.0003);

// A band-pass of the second order: the colour of noise.
class Band {
 public:
  Band(double hz, double q);
  double operator()(double x) {
    const double y = mGain * (x - mX2) - mA1 * mY1 - mA2 * mY2;
    mX2 = std::exchange(mX1, x);
    mY2 = std::exchange(mY1, y);
    return y;
  }

 private:
  double mGain, mA1, mA2, mX1 = 0, mX2 = 0, mY1 = 0, mY2 = 0;
};

// How much of a frequency a hollow body gives back.
inline double Resonance(double hz, double centre, double width) {
  const double x = (hz - centre) / width;
  return 1 / (1 + x * x);
}

// One cycle of the whole file, from the levels of its harmonics. So its end leads into its beginning.
Samples Loop(int size, const std::function<std::complex<double>(int bin)>& level);

// A partial of something that was struck or plucked.
struct Tone {
  double hz, level;
  double speed;     // of its decay, in e-folds per second
  double turn = 0;  // where in its cycle it begins, 0 to 1
};
// All of them together. They die away by the end, even those that would go on.
Samples Ring(double seconds, const std::vector<Tone>& tones);
