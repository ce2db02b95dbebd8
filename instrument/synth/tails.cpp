#include "instrument/synth/tails.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kLongSeconds = 0.005, kShortSeconds = 0.002, kLeastSeconds = 0.0005;

// By how much of its loudness a signal moves with each frame, at its end.
float Steepness(const SignalEnd& e) {
  float steepest = 0;
  for (int c = 0; c < 2; ++c) {
    const float loudest = std::max({1e-9f, std::fabs(e.before[c]), std::fabs(e.last[c]), e.peak});
    const float slope = 1.5f * e.last[c] - 2 * e.before[c] + 0.5f * e.earlier[c];
    steepest = std::max(steepest, std::fabs(slope) / loudest);
  }
  return steepest;
}

// The three parts of a curve that starts with a value, a slope and a bend, and ends with none of them.
float ValuePart(float s) {
  return (1 + 3 * s + 6 * s * s) * (1 - s) * (1 - s) * (1 - s);
}
float SlopePart(float s) {
  return s * (1 + 3 * s) * (1 - s) * (1 - s) * (1 - s);
}
float BendPart(float s) {
  return 0.5f * s * s * (1 - s) * (1 - s) * (1 - s);
}

}  // namespace

void Tails::Add(const VoiceEnd& end, int lane) {
  if (mCount == kMost) return;
  const double seconds = mCount < kLong ? kLongSeconds : kShortSeconds;
  Tail& tail = mTails[mCount++];
  tail = {};
  tail.lane = lane;
  // Going on like a high tone for long, it would become a low and louder one.
  constexpr float kFarthest = 4;
  float steepest = 1e-9f;
  for (const SignalEnd& e : end) steepest = std::max(steepest, Steepness(e));
  const double frames = std::clamp(static_cast<double>(kFarthest / steepest), mSampleRate * kLeastSeconds,
                                   mSampleRate * seconds);
  tail.length = std::max(2, static_cast<int>(std::ceil(frames)));
  const float length = static_cast<float>(tail.length);
  for (int signal = 0; signal < kNumVoiceSignals; ++signal) {
    const SignalEnd& e = end[signal];
    for (int c = 0; c < 2; ++c) {
      // It goes on as the last three frames did, unless that leads too far.
      const float loudest = std::max({1e-9f, std::fabs(e.before[c]), std::fabs(e.last[c]), e.peak});
      const float slope = length * (1.5f * e.last[c] - 2 * e.before[c] + 0.5f * e.earlier[c]);
      const float bend = length * length * (e.last[c] - 2 * e.before[c] + e.earlier[c]);
      tail.curves[signal][c] = {e.last[c], std::clamp(slope, -kFarthest * loudest, kFarthest * loudest),
                                std::clamp(bend, -20 * loudest, 20 * loudest)};
    }
  }
}

void Tails::Tail::Draw(const Curve& curve, float* out, int n) const {
  for (int i = 0; i < n; ++i) {
    const float s = static_cast<float>(played + i + 1) / length;
    out[i] = ValuePart(s) * curve.value + SlopePart(s) * curve.slope + BendPart(s) * curve.bend;
  }
}
