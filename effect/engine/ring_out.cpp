#include "effect/engine/ring_out.h"

#include <algorithm>
#include <cmath>

namespace velmora_fx {
namespace {

constexpr double kSilence = 1e-7, kInaudible = 1e-8, kFadeSeconds = 3;

// 2 seconds at -60 dB and below, 45 at 0 dB.
double SecondsAfter(double level) {
  const double dB = 20 * std::log10(std::max(level, 1e-10));
  return std::clamp((dB + 60) * 43 / 60 + 2, 2.0, 45.0);
}

}  // namespace

void RingOut::Reset(double sampleRate) {
  *this = {};
  mSampleRate = sampleRate;
  mFall = std::exp(-1 / sampleRate);
}

void RingOut::Hear(const double* left, const double* right, int frames, double echoSpan) {
  int last = -1;
  for (int i = 0; i < frames; ++i) {
    const double level = std::abs(left[i]) + std::abs(right[i]);
    if (level <= kSilence) continue;
    mLevel = std::max(level, mLevel * mFall);
    last = i;
  }
  mEchoSpan = echoSpan * mSampleRate;
  if (last < 0) {
    mSilent += frames;
    return;
  }
  mSilent = frames - 1 - last;
  // An echo that may still begin is heard whole: the fade waits for it.
  const double echoes = echoSpan > 0 ? echoSpan + kFadeSeconds : 0;
  mLength = std::max(SecondsAfter(mLevel), echoes) * mSampleRate;
  mRests = false;
}

bool RingOut::Fade(double* left, double* right, int frames) {
  const double fade = std::min(kFadeSeconds * mSampleRate, mLength);
  for (int i = 0; i < frames; ++i) {
    const double silent = mSilent - (frames - 1 - i);
    const double rest = (mLength - silent) / fade;  // 1 where the fade begins
    if (rest < 1) {
      const double gain = rest > 0 ? rest * rest : 0;
      left[i] *= gain;
      right[i] *= gain;
    }
    mQuiet = std::abs(left[i]) + std::abs(right[i]) < kInaudible ? mQuiet + 1 : 0;
  }
  mRests = mSilent >= mLength || (mSilent > mEchoSpan && mQuiet > mEchoSpan);
  if (mRests) mLevel = mQuiet = 0;
  return mRests;
}

}  // namespace velmora_fx
