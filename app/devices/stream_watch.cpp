#include "app/devices/stream_watch.h"

#include "support/steady_clock.h"

namespace {

constexpr double kPatience = 1.0;       // seconds without a frame
constexpr double kFirstPatience = 4.0;  // wireless headsets need a while to begin
constexpr double kWindow = 0.25, kFastest = 6.0;
constexpr double kOwnPause = 0.5;

}  // namespace

void StreamWatch::Start(int rate, bool inRealTime) {
  *this = {};
  mRate = rate;
  mInRealTime = inRealTime;
  Restart(SteadySeconds());
}

void StreamWatch::Restart(double now) {
  mLastCall = mLastChange = mThen = now;
  mFramesThen = mFrames;
}

bool StreamWatch::IsLost(int64_t frames) {
  const double now = SteadySeconds();
  // When it was this program that stood still, the past tells nothing.
  if (now - mLastCall > kOwnPause) {
    mFrames = frames;
    Restart(now);
    return false;
  }
  mLastCall = now;
  if (frames != mFrames) mLastChange = now;
  mFrames = frames;
  if (now - mThen >= kWindow) {
    const double times = static_cast<double>(frames - mFramesThen) / (mRate * (now - mThen));
    // Buffers that fill at the start look fast too.
    if (mInRealTime && mRuns && times > kFastest) return true;
    // So does a device whose buffers are full before it begins.
    const bool keepsUp = times > 0.5;
    mRuns = mRuns || (keepsUp && mKeptUp);
    mKeptUp = keepsUp;
    mThen = now;
    mFramesThen = frames;
  }
  return now - mLastChange > (mRuns ? kPatience : kFirstPatience);
}
