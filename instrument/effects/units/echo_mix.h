#pragma once

#include <algorithm>
#include <cmath>

#include "instrument/effects/units/glide.h"
#include "instrument/effects/units/glide_row.h"

// The mix of an effect with echoes. One that is closed hears nothing new, and goes on until its echoes have
// died. Then it rests, and whoever opens it again finds it empty.
class EchoMix {
 public:
  void SetPercent(double percent) {
    mMix.SetPercent(percent);
    mInput.To(mMix.IsOpen() ? 1 : 0);
  }
  void Arrive() {
    mMix.Arrive();
    mInput.Arrive();
    mQuiet = mMix.IsOpen() ? 0 : kRests;
  }

  bool IsOpen() const { return mMix.IsOpen(); }
  // True once when the effect has to begin empty, and with all that was set while it rested.
  bool Wakes() {
    if (mQuiet != kRests || !mMix.IsOpen()) return false;
    mQuiet = 0;
    return true;
  }
  // How many of the next frames need the effect. Ask until it is none: each may bring another echo. `span` is
  // the longest time between two of them. The result doesn't depend on how the sound is cut into slices.
  int FramesNeeded(int frames, int span) {
    if (mMix.IsOpen()) return frames;
    const int left = std::max(mMix.FramesLeft(), span - mQuiet);
    if (left <= 0) mQuiet = kRests;
    return std::clamp(left, 0, frames);
  }
  // The effect begins anew while it sounds: what it hears at once would click in each echo.
  void Swell() {
    if (!mMix.IsOpen()) return;
    mInput = Glide(0);
    mInput.To(1);
  }
  // How much of its input the effect hears.
  double NextInput() { return mInput.Next(); }
  void NextInputs(double* row, int frames) { NextRow(mInput, row, frames); }

  void Apply(double* left, double* right, const double* wetLeft, const double* wetRight, int frames) {
    if (mMix.IsOpen()) mQuiet = 0;
    for (int i = 0; i < frames && !mMix.IsOpen(); ++i)
      mQuiet = std::abs(wetLeft[i]) + std::abs(wetRight[i]) > kSilence ? 0 : mQuiet + 1;
    mMix.Apply(left, right, wetLeft, wetRight, frames);
  }

 private:
  static constexpr int kRests = 1 << 30;
  static constexpr double kSilence = 1e-5;

  WetMix mMix;
  Glide mInput;         // a sound that is cut would click in each echo
  int mQuiet = kRests;  // frames without an echo since it was closed
};
