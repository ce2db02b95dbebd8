/*
 * Works out how long the effects go on after the input falls silent, and fades them out before
 * they rest. For each piece of PieceLength frames, Hear follows the input and sets one gain per
 * frame; Fade then applies those gains to the output and tells whether the rest begins. mSilent,
 * mLength and mQuiet carry the count from piece to piece.
 */
#include "effect/engine/ring_out.h"

#include <algorithm>
#include <cmath>

namespace velmora_fx {
namespace {

constexpr double kSilence = 1e-7, kInaudible = 1e-8, kFadeSeconds = 3;

// 2 seconds at -60 dB and below, 45 at 0 dB.
double SecondsAfter(double level) {
  // The floor of 1e-10 keeps the logarithm finite. A level of 1 is 0 dB: 60 * 43 / 60 + 2 = 45
  // seconds.
  const double dB = 20 * std::log10(std::max(level, 1e-10));
  return std::clamp((dB + 60) * 43 / 60 + 2, 2.0, 45.0);
}

double Level(const double* left, const double* right, int frame) {
  return std::abs(left[frame]) + std::abs(right[frame]);
}

}  // namespace

void RingOut::Reset(double sampleRate) {
  *this = {};
  mSampleRate = sampleRate;
  mFall = std::exp(-1 / sampleRate);
}

int RingOut::SilentFrames(const double* left, const double* right, int frames) {
  int i = 0;
  while (i < frames && Level(left, right, i) <= kSilence) ++i;
  return i;
}

int RingOut::PieceLength(int frames) const {
  // A rest needs mSpan frames both silent and quiet, so the smaller count tells how many are
  // missing at least.
  int soonest = mSpan - std::min(mSilent, mQuiet);
  if (mSilent > 0) soonest = std::min(soonest, mLength - mSilent);
  return std::clamp(soonest, 1, std::min(frames, kMostFrames));
}

void RingOut::Hear(const double* left, const double* right, int frames) {
  mFades = false;
  mRests = false;
  const double fade = kFadeSeconds * mSampleRate;
  for (int i = 0; i < frames; ++i) {
    const double level = Level(left, right, i);
    mGains[i] = 1;
    if (level > kSilence) {
      mLevel = std::max(level, mLevel * mFall);
      mSilent = 0;
      continue;
    }
    // An echo that may still begin is heard whole: the fade waits for it.
    if (mSilent++ == 0)
      mLength = static_cast<int>(std::max(SecondsAfter(mLevel) * mSampleRate, mSpan + fade));
    // Squared below: halfway through the fade, 0.5 gives a gain of 0.25.
    const double rest = (mLength - mSilent) / fade;  // 1 where the fade begins
    if (rest >= 1) continue;
    mGains[i] = rest > 0 ? rest * rest : 0;
    mFades = true;
  }
}

bool RingOut::Fade(double* left, double* right, int frames) {
  for (int i = 0; i < frames; ++i) {
    if (mFades) {
      left[i] *= mGains[i];
      right[i] *= mGains[i];
    }
    mQuiet = Level(left, right, i) < kInaudible ? mQuiet + 1 : 0;
  }
  mRests = mSilent > 0 && (mSilent >= mLength || std::min(mSilent, mQuiet) >= mSpan);
  // With mSilent at 0, the next silent frame works out mLength anew.
  if (mRests) mLevel = mQuiet = mSilent = 0;
  return mRests;
}

}  // namespace velmora_fx
