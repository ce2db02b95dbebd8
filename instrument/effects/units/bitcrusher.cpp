/*
 * Holds each frame it takes for a while and rounds it to fewer levels. Apply stores the settings;
 * Render lets Crush work on as many frames as the mix asks for, then passes the whole block
 * through one RunOut per side. The held frame and its counter are members, so a hold goes on
 * across the border of two blocks.
 */
#include "instrument/effects/units/bitcrusher.h"

#include <algorithm>
#include <cmath>

namespace {

using Row = FXParamRow;
enum Param { kBits, kFactor, kJitter, kGate, kMix };
constexpr Row kRows[] = {
    Row::Number("Bit Depth", 16, 1, 16, 0.1, "bits"),
    Row::Number("Bit Redux", 1, 1, 100, 0.1, "x"),
    Row::Percent("Bit Jitter", 0),
    Row::Percent("Bit Gate", 0),
    Row::Percent("Bit Mix", 0),
};

}  // namespace

const std::span<const FXParamRow> FXBitcrusher::kParams = kRows;

void FXBitcrusher::Clear() {
  mMix.Arrive();
  mHeldFrames = mHeldLeft = mHeldRight = 0;
  mRandom = Random();
  for (RunOut& side : mOver) {
    side.SetSampleRate(SampleRate());
    side.Clear();
  }
}

void FXBitcrusher::Apply(int index, double value) {
  switch (index) {
    case kBits:
      mBits = std::max(value, 1.0);
      for (RunOut& side : mOver) side.Jump();
      break;
    case kFactor:
      mFactor = std::max(value, 1.0);
      break;
    case kJitter:
      mJitter = value / 100;
      break;
    case kGate:
      mGate = value / 100;
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
}

void FXBitcrusher::Render(double* left, double* right, int frames) {
  Crush(left, right, mMix.FramesNeeded(frames));
  mOver[0].Lead(left, frames, false);
  mOver[1].Lead(right, frames, false);
}

void FXBitcrusher::Crush(double* left, double* right, int frames) {
  const bool holds = mFactor > 1.001;
  // The factor counts frames at 48 kHz: 4 holds for 4 frames there and for 8 at 96 kHz, which is
  // the same time.
  const double held = std::max(mFactor * SampleRate() / 48000, 1.0);  // frames
  const double irregular = std::min(mJitter + 0.5 * mGate, 1.0);
  // Steps per unit of level: 16 bits give 32768, 1 bit gives 1, which leaves only whole numbers.
  const double levels = std::max(std::exp2(mBits - 1), 1.0);
  const bool quantises = mBits < 31.9;

  constexpr int kSlice = 64;
  double wetLeft[kSlice], wetRight[kSlice];
  for (int done = 0; done < frames; done += kSlice) {
    const int count = std::min(kSlice, frames - done);
    for (int i = 0; i < count; ++i) {
      bool takes = true;
      if (holds) {
        mHeldFrames += 1;
        double period = held;
        if (irregular > 0.001) period = std::max(1.0, held * (1 + irregular * mRandom.Bipolar()));
        takes = mHeldFrames >= period;
        // What is left over counts towards the next hold: a period of 2.5 takes after 3 frames,
        // then after 2. If more than a whole period is left, as after a drop of the factor,
        // counting starts again at 0.
        if (takes) mHeldFrames = mHeldFrames - period > period ? 0 : mHeldFrames - period;
      }
      if (takes) {
        mHeldLeft = left[done + i];
        mHeldRight = right[done + i];
        if (quantises) {
          mHeldLeft = std::round(mHeldLeft * levels) / levels;
          mHeldRight = std::round(mHeldRight * levels) / levels;
        }
      }
      wetLeft[i] = mHeldLeft;
      wetRight[i] = mHeldRight;
    }
    mMix.Apply(left + done, right + done, wetLeft, wetRight, count);
  }
}
