#pragma once

#include "support/steady_clock.h"

// When the work saves itself: every five minutes, but never while somebody plays or has just stopped.
class AutosaveRule {
 public:
  // Asked with every idle tick. True when it is time; the next time counts from here.
  bool IsDue(bool active) {
    const int64_t now = SteadyNanoseconds();
    if (active) mLastActivity = now;
    if (now - mLastSave < 300 * kSecond || now - mLastActivity < 15 * kSecond) return false;
    mLastSave = now;
    return true;
  }

 private:
  static constexpr int64_t kSecond = 1'000'000'000;
  int64_t mLastSave = SteadyNanoseconds(), mLastActivity = mLastSave;
};
