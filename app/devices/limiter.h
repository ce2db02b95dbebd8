#pragma once

#include <algorithm>

// Keeps the loudest frames within full scale. What stays below passes as it is and without delay. The gain
// falls at once, waits, and returns slowly: else it would tear a chord at each of its waves.
class Limiter {
 public:
  void Reset(double sampleRate) {
    mGain = 1;
    mWait = 0;
    mPatience = static_cast<int>(kWaitSeconds * sampleRate);
    mRise = 1 / (kReturnSeconds * sampleRate);
  }
  // For a frame whose loudest channel has this magnitude.
  double GainFor(double peak) {
    if (peak * mGain > 1) {
      mGain = 1 / peak;
      mWait = mPatience;
    } else if (mWait > 0) {
      --mWait;
    } else if (mGain < 1) {
      mGain = std::min({mGain + mRise, 1.0, 1 / peak});
    }
    return mGain;
  }

 private:
  static constexpr double kWaitSeconds = 0.05, kReturnSeconds = 0.5;

  double mGain = 1, mRise = 0;
  int mWait = 0, mPatience = 0;  // frames
};
