#include "instrument/synth/voice/voice_drive.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kLeastMix = 0.001f, kLeastCrush = 0.0001f;

float GainOf(float drive) {
  return std::exp2(6.643856f * drive);  // up to 40 dB
}
bool IsHeard(const Slide& mix, float least) {
  return std::max(mix.from, mix.to) >= least;
}

}  // namespace

void VoiceDrive::Reset(uint32_t seed) {
  *this = {};
  mRandom = seed ? seed : 1;
}

void VoiceDrive::BecomeStereo() {
  mToned[1] = mToned[0];
  mSmoothed[1] = mSmoothed[0];
  mHeld[1] = mHeld[0];
  mBends[1] = mBends[0];
  std::copy_n(mPast[0], kDelay, mPast[1]);
}

void VoiceDrive::Follow(Knob& knob, float target, float way, int n) const {
  if (!mMoves) knob = {{target, target}};
  const float from = knob.slide.to;
  knob.step = SoftStep(from, knob.step, target, way, n);
  knob.slide = {from, from + static_cast<float>(n) * knob.step};
}

void VoiceDrive::Process(const DriveSetup& setup, float way, float* left, float* right, int n) {
  Follow(mDrive, setup.drive, way, n);
  Follow(mBias, setup.bias, way, n);
  Follow(mTone, setup.tone, way, n);
  Follow(mMix, setup.mix, way, n);
  Follow(mCrushMix, setup.crushMix, way, n);
  Follow(mAntiAlias, setup.antiAlias, way, n);
  float* const rows[2] = {left, right};
  const int channels = right ? 2 : 1;
  // A sound begins as if its first frame had been there before.
  for (int c = 0; c < channels && !mMoves; ++c) std::fill_n(mPast[c], kDelay, rows[c][0]);
  mMoves = true;

  const bool overdrives = IsHeard(mMix.slide, kLeastMix), crushes = IsHeard(mCrushMix.slide, kLeastCrush);
  Row wet[2];
  for (int c = 0; c < channels && overdrives; ++c) Rows().Copy(wet[c], rows[c], n);
  if (overdrives) Overdrive(setup, wet, channels, n);
  for (int c = 0; c < channels; ++c) {
    Delay(rows[c], mPast[c], n);
    if (overdrives) Rows().Mix(rows[c], wet[c], mMix.slide, n);
  }
  if (crushes) Crush(setup, rows, channels, n);
  mOverdrives = overdrives;
  mCrushes = crushes;
}

void VoiceDrive::Delay(float* row, float* past, int n) const {
  float all[kDelay + kPieceFrames];
  std::copy_n(past, kDelay, all);
  std::copy_n(row, n, all + kDelay);
  std::copy_n(all, n, row);
  std::copy_n(all + n, kDelay, past);
}

void VoiceDrive::Overdrive(const DriveSetup& setup, Row* wet, int channels, int n) {
  const Slide gain{GainOf(mDrive.slide.from), GainOf(mDrive.slide.to)};
  const float* const weights = FineShaper::Weights().data();
  for (int c = 0; c < channels; ++c) {
    Rows().Drive(wet[c], mBias.slide, gain, n);
    if (!mOverdrives) {
      constexpr int kLong = 3 * BendMemory::kPast;
      Row before;
      Rows().Fill(before, wet[c][0], kLong);
      Rows().Bend(before, setup.type, weights, mBends[c], kLong);
      mToned[c] = before[kLong - 1];
    }
    Rows().Bend(wet[c], setup.type, weights, mBends[c], n);
    Tone(wet[c], mToned[c], n);
  }
}

void VoiceDrive::Tone(float* row, float& memory, int n) const {
  const auto part = [](float tone) { return std::max(0.001f, tone * tone * tone); };
  if (mTone.step == 0) {
    memory = Rows().Smooth(row, memory, 1 - part(mTone.slide.to), n);
    return;
  }
  for (int i = 0; i < n; ++i) {
    memory += part(mTone.slide.from + static_cast<float>(i + 1) * mTone.step) * (row[i] - memory);
    row[i] = memory;
  }
}

void VoiceDrive::Crush(const DriveSetup& setup, float* const* rows, int channels, int n) {
  for (int c = 0; c < channels && !mCrushes; ++c) mSmoothed[c] = mHeld[c] = rows[c][0];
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
    const float frame = static_cast<float>(i + 1);
    const float mix = mCrushMix.slide.from + mCrushMix.step * frame;
    const float smooth = mAntiAlias.slide.from + mAntiAlias.step * frame;
    for (int c = 0; c < channels; ++c) {
      const float dry = rows[c][i];
      mSmoothed[c] += smooth * (dry - mSmoothed[c]);
      if (takes) mHeld[c] = mSmoothed[c];
      float wet = mHeld[c];
      if (setup.steps > 1) wet = std::trunc(wet * setup.steps + std::copysign(0.5f, wet)) / setup.steps;
      rows[c][i] = dry + mix * (wet - dry);
    }
  }
}
