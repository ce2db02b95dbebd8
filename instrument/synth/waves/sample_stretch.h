#pragma once

#include <algorithm>
#include <cmath>

// Reads a sample at one speed while its place moves at another, so that time can bend and the pitch stays.
// The sound is cut into grains of 20 ms; each new one starts near its place, where it fits best to the last.
class SamplePlaybackStretch {
 public:
  struct Positions {
    double posA, posB, fade;  // 0 to 1, from A to B
  };

  void Reset() { mStarted = false; }

  // The next frame. `rate` is the speed of reading and `step` that of the place, in frames of the sample;
  // `read` gives the sample at any place.
  template <class Reader>
  Positions Advance(double position, double rate, double step, double sourceRate, Reader&& read) {
    const double grain = std::clamp(0.02 * sourceRate, 16.0, 8192.0), direction = rate < 0 ? -1 : 1;
    const bool jumped = std::fabs(position - mExpected) > std::max(4 * std::fabs(step), 8.0);
    if (!mStarted || jumped || direction != mDirection) {
      mA = position - direction * grain;
      mB = position;
      mElapsed = 0;
      mStarted = true;
      mDirection = direction;
    }
    if (mElapsed >= grain) {
      mElapsed = std::fmod(mElapsed, grain);
      const double last = mB;
      mB = FindStart(position - mElapsed * direction, last, grain, direction, read);
      mA = last;
    }
    const double u = std::clamp(mElapsed / grain, 0.0, 1.0);
    const Positions result{mA + (grain + mElapsed) * direction, mB + mElapsed * direction,
                           u * u * (3 - 2 * u)};
    mElapsed += std::fabs(rate);
    mExpected = position + step;
    return result;
  }

 private:
  static constexpr int kPoints = 32;

  // Where around `target` the sound resembles most what follows on the last grain.
  template <class Reader>
  static double FindStart(double target, double last, double grain, double direction, Reader&& read) {
    const double spacing = direction * grain / kPoints, radius = grain / 2;
    float next[kPoints];
    double energy = 0;
    for (int i = 0; i < kPoints; ++i) {
      next[i] = read(last + direction * grain + (i + 0.5) * spacing);
      energy += next[i] * next[i];
    }
    const auto score = [&](double start) {
      double product = 0, own = 0;
      for (int i = 0; i < kPoints; ++i) {
        const float x = read(start + (i + 0.5) * spacing);
        product += next[i] * x;
        own += x * x;
      }
      const double match = own > 1e-12 && energy > 1e-12 ? product / std::sqrt(own * energy) : 0;
      return match - 0.002 * std::fabs(start - target) / radius;
    };
    double best = target, highest = score(target);
    const auto search = [&](double center, double reach, double stride) {
      for (double k = -reach; k <= reach; k += stride) {
        const double s = score(center + k);
        if (s > highest) {
          highest = s;
          best = center + k;
        }
      }
    };
    const double stride = std::max(std::floor(radius / 16), 1.0);
    search(target, radius, stride);
    search(best, stride, 1);
    return best;
  }

  bool mStarted = false;
  double mA = 0, mB = 0, mElapsed = 0, mExpected = 0, mDirection = 1;
};
