#include "instrument/synth/tails.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kLongSeconds = 0.005, kShortSeconds = 0.002;

// The two halves of a cubic that starts with a value and a slope, and ends with neither.
float ValuePart(float s) {
  return (1 + 2 * s) * (1 - s) * (1 - s);
}
float SlopePart(float s) {
  return s * (1 - s) * (1 - s);
}

}  // namespace

void Tails::Add(const VoiceEnd& end, int lane) {
  if (mCount == kMost) return;
  const double seconds = mCount < kLong ? kLongSeconds : kShortSeconds;
  Tail& tail = mTails[mCount++];
  tail = {};
  tail.lane = lane;
  tail.length = std::max(2, static_cast<int>(std::ceil(mSampleRate * seconds)));
  const float first = 1.f / tail.length;
  for (int signal = 0; signal < kNumVoiceSignals; ++signal) {
    const SignalEnd& e = end[signal];
    for (int c = 0; c < 2; ++c) {
      // The first frame goes on in the direction of the last two, unless that leads too far.
      const float next = 2 * e.last[c] - e.before[c];
      const float most = 8 * std::max({1e-9f, std::fabs(e.before[c]), std::fabs(e.last[c]), e.peak});
      const float slope = (next - ValuePart(first) * e.last[c]) / SlopePart(first);
      tail.curves[signal][c] = {e.last[c], std::clamp(slope, -most, most)};
    }
  }
}

void Tails::Tail::Draw(const Curve& curve, float* out, int n) const {
  for (int i = 0; i < n; ++i) {
    const float s = static_cast<float>(played + i + 1) / length;
    out[i] = ValuePart(s) * curve.value + SlopePart(s) * curve.slope;
  }
}
