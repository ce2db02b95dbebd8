#pragma once

#include <cstdint>

// Tells from the frames that a device takes whether it still does: a lost one may fall silent, or ask without
// any pause. [UI thread]
class StreamWatch {
 public:
  // Before the first call of IsLost. `inRealTime`: it never asks for more than it plays.
  void Start(int rate, bool inRealTime);
  // Call it often, with all frames so far.
  bool IsLost(int64_t frames);
  bool HasRun() const { return mRuns; }  // at its proper speed, for a moment at least

 private:
  void Restart(double now);

  int mRate = 0;
  bool mInRealTime = true, mRuns = false, mKeptUp = false;
  int64_t mFrames = 0, mFramesThen = 0;
  double mLastCall = 0, mLastChange = 0, mThen = 0;
};
