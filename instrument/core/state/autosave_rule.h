#pragma once

#include "support/steady_clock.h"

// When the work saves itself: every two seconds, whatever plays. An edit that goes on is waited for.
class AutosaveRule {
 public:
  // Asked with every idle tick. True when it is time; the next time counts from here.
  bool IsDue(bool isEditing) {
    const int64_t now = SteadyNanoseconds();
    if (isEditing || now - mLastSave < kInterval) return false;
    mLastSave = now;
    return true;
  }

 private:
  static constexpr int64_t kInterval = 2'000'000'000;
  int64_t mLastSave = SteadyNanoseconds();
};
