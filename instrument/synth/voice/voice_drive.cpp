#include "instrument/synth/voice/voice_drive.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float kLeastMix = 0.001f;
}

void VoiceDrive::Reset(uint32_t seed) {
  *this = {};
  mRandom = seed ? seed : 1;
}

void VoiceDrive::Process(const DriveSetup& setup, float* left, float* right, int n) {
  if (!setup.on) {
    mMoves = false;
    return;
  }
  float* const rows[2] = {left, right};
  const int channels = right ? 2 : 1;
  const float gain = std::exp2(6.643856f * setup.drive);  // up to 40 dB
  if (!mMoves) mBias.to = setup.bias, mGain.to = gain, mMix.to = setup.mix;
  mMoves = true;
  mBias = {mBias.to, setup.bias};
  mGain = {mGain.to, gain};
  mMix = {mMix.to, setup.mix};
  if (std::max(mMix.from, mMix.to) >= kLeastMix) {
    for (int c = 0; c < channels; ++c) Overdrive(setup, rows[c], c, n);
  }
  if (setup.crushMix > 0.0001f) Crush(setup, rows, channels, n);
}

void VoiceDrive::Overdrive(const DriveSetup& setup, float* row, int channel, int n) {
  Row wet;
  Rows().Copy(wet, row, n);
  Rows().Drive(wet, setup.type, mBias, mGain, n);
  const float part = std::max(0.001f, setup.tone * setup.tone * setup.tone);
  mTone[channel] = Rows().Smooth(wet, mTone[channel], 1 - part, n);
  Rows().Mix(row, wet, mMix, n);
}

void VoiceDrive::Crush(const DriveSetup& setup, float* const* rows, int channels, int n) {
  for (int i = 0; i < n; ++i) {
    bool takes = true;
    if (setup.hold > 1.001f) {
      float period = setup.hold;
      if (setup.jitter > 0.001f) {
        mRandom ^= mRandom << 13;
        mRandom ^= mRandom >> 17;
        mRandom ^= mRandom << 5;
        period = std::max(1.f, period * (1 + setup.jitter * (static_cast<float>(mRandom) * 0x1p-31f - 1)));
      }
      takes = ++mCounter >= period;
      if (takes) mCounter = 0;
    }
    for (int c = 0; c < channels; ++c) {
      const float dry = rows[c][i];
      mSmoothed[c] = setup.antiAlias > 0 ? mSmoothed[c] + setup.antiAlias * (dry - mSmoothed[c]) : dry;
      if (takes) mHeld[c] = mSmoothed[c];
      float wet = mHeld[c];
      if (setup.steps > 1) wet = std::trunc(wet * setup.steps + std::copysign(0.5f, wet)) / setup.steps;
      rows[c][i] = dry + setup.crushMix * (wet - dry);
    }
  }
}
