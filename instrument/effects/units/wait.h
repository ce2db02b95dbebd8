#pragma once

#include <algorithm>

#include "instrument/effects/units/double_lanes.h"
#include "instrument/effects/units/glide.h"

// Holds a sound back by the frames that a distortion takes. It remembers the last ones also while nobody
// waits, so it can begin and end under a sound.
class Wait {
 public:
  static constexpr int kFrames = 3;

  // Silence came before; a sound that comes now waits from its first frame on, or not at all.
  void Clear(bool waits) {
    mPart = Glide(waits);
    for (Pair& each : mLast) each = Pair{};
  }
  void To(bool waits) { mPart.To(waits); }

  void Next(double& left, double& right) {
    const Pair now{left, right}, late = mLast[0];
    const double part = mPart.Next();
    Remember(now);
    const Pair heard = part == 1 ? late : now + part * (late - now);
    left = heard[0];
    right = heard[1];
  }
  void Process(double* left, double* right, int frames) {
    int i = mPart.Moving() || mPart.Value() > 0 ? 0 : std::max(frames - kFrames, 0);
    for (; i < frames; ++i) Next(left[i], right[i]);
  }

 private:
  void Remember(const Pair& now) {
    mLast[0] = mLast[1];
    mLast[1] = mLast[2];
    mLast[2] = now;
  }

  Glide mPart;
  Pair mLast[kFrames]{};
};
