/*
 * Smooths a row of cutoffs in place with a follower whose time is chosen anew for each frame; its
 * state carries over to the next row.
 */
#include "instrument/synth/voice/cutoff_glide.h"

#include <algorithm>
#include <cmath>

namespace {

float SmoothStep(float x) {
  x = std::clamp(x, 0.f, 1.f);
  return x * x * (3 - 2 * x);
}

}  // namespace

void CutoffGlide::Process(float* octaves, double sampleRate, int n) {
  if (!mSet) {
    mSet = true;
    mNow = mLast = octaves[0];
    mLastStep = 0;
  }
  const float perFrame = static_cast<float>(1 / sampleRate);
  for (int i = 0; i < n; ++i) {
    const float target = octaves[i], step = target - mLast, distance = target - mNow;
    // A step, a change of slope or a remaining distance can each slow it down. The distance keeps
    // it slow after the step itself is over.
    const float jumps = std::max({SmoothStep((std::fabs(step) - 1 / 64.f) / 0.484375f),
                                  SmoothStep((std::fabs(step - mLastStep) - 1 / 4096.f) / 0.015380859f),
                                  SmoothStep((std::fabs(distance) - 1 / 64.f) / 0.484375f)});
    const float deep =
        1 - SmoothStep((0.5f * (mNow + target) - 6.321928f) / 4.965784f);  // from 2500 Hz to 80 Hz
    // From 0.2 ms for a high, steady cutoff to 3.8 ms for a low one that jumps.
    const float seconds = jumps * (0.00125f * deep + 0.0018f) + 0.00055f * deep + 0.0002f;
    const float x = perFrame / seconds;  // 1 - e^-x for small x
    mNow += distance * x * (1 - x * (0.5f - x * (1 / 6.f)));
    mLast = target;
    mLastStep = step;
    octaves[i] = mNow;
  }
}
