#pragma once

#include "instrument/synth/mod_value.h"

// How much of a route between two blocks is heard. One that opens or closes while notes sound takes some
// milliseconds for it.
class RouteFade {
 public:
  void Jump(bool open) {
    *this = {};
    mFrom = mTo = open ? 1.f : 0.f;
  }
  // Before a piece of n frames.
  void Move(bool open, float way, int n) {
    mFrom = mTo;
    mStep = SoftStep(mFrom, mStep, open ? 1.f : 0.f, way, n);
    mTo = std::clamp(mFrom + static_cast<float>(n) * mStep, 0.f, 1.f);
    if (mTo == mFrom) mStep = 0;
  }
  // The same in a certain time: `step` is the way of each frame.
  void MoveEvenly(bool open, float step, int n) {
    mFrom = mTo;
    mTo = std::clamp(mFrom + (open ? step : -step) * static_cast<float>(n), 0.f, 1.f);
    mStep = (mTo - mFrom) / static_cast<float>(n);
  }
  bool Is(bool open) const { return mFrom == mTo && mTo == (open ? 1.f : 0.f); }
  // During n frames of the piece.
  Slide Part(int first, int n) const {
    return {mFrom + static_cast<float>(first) * mStep, mFrom + static_cast<float>(first + n) * mStep};
  }

 private:
  float mFrom = 0, mTo = 0, mStep = 0;
};
