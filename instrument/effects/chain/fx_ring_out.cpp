/*
 * While there is sound, its loudness sets how long to hold; in silence that time runs down, then
 * the level fades.
 */
#include "instrument/effects/chain/fx_ring_out.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kInaudible = 1e-6;
constexpr double kShortestHold = 3;  // seconds, after the last echo that may begin

}  // namespace

void FXRingOut::Sound(double peak, double seconds, const FXTail& tail) {
  mFollower = peak > mFollower ? 0.9 * peak + 0.1 * mFollower : mFollower * std::exp(-seconds);
  const double loudness = 20 * std::log10(std::max(mFollower, 1e-10));
  // From 2 s at -60 dB to 45 s at 0 dB; -30 dB gives 23.5 s.
  const double holdOfLevel = std::clamp((loudness + 60) * 43 / 60 + 2, 2.0, 45.0);
  mHold = std::max({tail.delay > 0 ? std::max(tail.delay, kShortestHold) : 0, tail.reverb, holdOfLevel});
  mLevel = 1;
  mSilent = 0;
}

void FXRingOut::Silence(double seconds, const FXTail& tail) {
  if (mLevel == 0) return;
  mSilent += seconds;
  // Keeps the countdown from ending while echoes may still begin.
  if (mSilent < tail.echoSpan) mHold = std::max(mHold, kShortestHold);
  mHold -= seconds;
  if (mHold > 0) return;
  mLevel *= std::pow(10, -seconds);  // 20 dB a second
  if (mLevel < kInaudible) Stop();
}
