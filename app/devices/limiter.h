#pragma once

#include <algorithm>

// Keeps the loudest frames within full scale. What stays below passes as it is and without delay. The gain
// falls at once, waits until the sound has come well below for longer than a chord beats, and returns slowly:
// else it would cut that chord's tops again and again.
class Limiter {
 public:
  void Reset(double sampleRate) {
    mGain = 1;
    mWait = 0;
    mPatience = static_cast<int>(kWaitSeconds * sampleRate);
    mReturn = 1 / (kReturnSeconds * sampleRate);
  }
  // For a frame whose loudest channel has this magnitude.
  double GainFor(double peak) {
    if (mGain == 1 && peak <= 1) return 1;
    if (peak * mGain > 1) mGain = 1 / peak;
    if (peak * mGain > kNear) {
      mWait = mPatience;
    } else if (mWait > 0) {
      --mWait;
    } else {
      mGain = mGain > kThere ? 1 : mGain + mReturn * (1 - mGain);
    }
    return mGain;
  }

 private:
  static constexpr double kWaitSeconds = 0.5, kReturnSeconds = 0.5;
  static constexpr double kNear = 0.8, kThere = 0.9999;

  double mGain = 1, mReturn = 0;
  int mWait = 0, mPatience = 0;  // frames
};
