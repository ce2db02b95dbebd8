/*
 * Bends a voice's sound at twice its rate, then makes it coarser in time and level. A stretch
 * first moves all knobs, then overdrives and crushes the rows in place, in that order. The knobs
 * go on from where the last stretch ended, and the filters and held values remember the sound.
 * Flags tell whether those memories belong to a running sound; if not, they are seeded from the
 * first frame at hand, so that nothing has to climb from zero.
 */
#include "instrument/synth/voice/voice_drive.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float kLeastMix = 0.001f, kLeastCrush = 0.0001f;
constexpr float kLateFrames = 256;

// 2 to the power of 6.643856 is 100, so a drive of 0 gives 1, 0.5 gives 10 and 1 gives 100.
float GainOf(float drive) {
  return std::exp2(6.643856f * drive);  // up to 40 dB
}
// Both ends count, so a mix that slides from 0.5 to 0 is still played to its end.
bool IsHeard(const Slide& mix, float least) {
  return std::max(mix.from, mix.to) >= least;
}

}  // namespace

void VoiceDrive::Reset(uint32_t seed) {
  *this = {};
  // The shifts in Crush would turn 0 into 0 forever.
  mRandom = seed ? seed : 1;
}

void VoiceDrive::BecomeStereo() {
  mOverdriven[1] = mOverdriven[0];
  mSmoothed[1] = mSmoothed[0];
  mHeld[1] = mHeld[0];
}

void VoiceDrive::Follow(Knob& knob, float target, float way, int n) const {
  // After a reset there is no place to come from, so the knob stands on its target at once.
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
  // Follow reads mMoves, so it may change only after the knobs have moved.
  const bool begins = !std::exchange(mMoves, true);
  const bool overdrives = IsHeard(mMix.slide, kLeastMix), crushes = IsHeard(mCrushMix.slide, kLeastCrush);
  // A sound that starts overdriven has no direct sound to fade from.
  if (begins && overdrives) mLate = 1;
  // With 64 frames this goes from 0 to 0.25, so the change to the delayed sound takes four such
  // stretches.
  const float late =
      std::clamp(mLate + (overdrives ? 1.f : -1.f) * static_cast<float>(n) / kLateFrames, 0.f, 1.f);
  if (overdrives || mLate > 0) {
    Row direct[2];
    for (int c = 0; c < channels; ++c) Rows().Copy(direct[c], rows[c], n);
    Overdrive(setup, rows, channels, n);
    for (int c = 0; c < channels && (mLate < 1 || late < 1); ++c) {
      Rows().Mix(direct[c], rows[c], {mLate, late}, n);
      Rows().Copy(rows[c], direct[c], n);
    }
  }
  mOverdrives = overdrives || late > 0;
  mLate = late;
  if (crushes) Crush(setup, rows, channels, n);
  mCrushes = crushes;
}

// Brings the memories to where a steady input of x would have left them, with the knobs as the
// stretch begins.
void VoiceDrive::BeginOverdrive(const DriveSetup& setup, Overdriven& sound, float x) {
  Row first, second;
  const Slide gain{GainOf(mDrive.slide.from), GainOf(mDrive.slide.from)};
  const Slide bias{mBias.slide.from, mBias.slide.from};
  for (Row* row : {&first, &second}) {
    Rows().Fill(*row, x, 8);
    Rows().Drive(*row, bias, gain, 8);
  }
  Rows().Bend(first, second, setup.type, sound.last, 8);
  sound.up.Fill(x);
  sound.plain.Fill(x);
  sound.bent.Fill(second[7]);
  sound.toned = second[7];
}

void VoiceDrive::Overdrive(const DriveSetup& setup, float* const* rows, int channels, int n) {
  const Slide gain{GainOf(mDrive.slide.from), GainOf(mDrive.slide.to)};
  // Exchanged once, before the loop, so that both channels see the change of curve.
  const bool otherType = std::exchange(mType, setup.type) != setup.type;
  for (int c = 0; c < channels; ++c) {
    Overdriven& sound = mOverdriven[c];
    if (!mOverdrives || otherType) BeginOverdrive(setup, sound, rows[c][0]);
    Row first, second, wet;
    for (int i = 0; i < n; ++i) {
      double a, b;
      sound.up.Split(rows[c][i], a, b);
      first[i] = static_cast<float>(a), second[i] = static_cast<float>(b);
      // The plain sound passes the same filters, or mixing it with the bent one would cancel some
      // frequencies.
      rows[c][i] = static_cast<float>(sound.plain.Join(a, b));
    }
    Rows().Drive(first, mBias.slide, gain, n);
    Rows().Drive(second, mBias.slide, gain, n);
    Rows().Bend(first, second, setup.type, sound.last, n);
    for (int i = 0; i < n; ++i) wet[i] = static_cast<float>(sound.bent.Join(first[i], second[i]));
    Tone(wet, sound.toned, setup.pace, n);
    Rows().Mix(rows[c], wet, mMix.slide, n);
  }
}

void VoiceDrive::Tone(float* row, float& memory, float pace, int n) const {
  const auto part = [pace](float tone) {
    const float at48k = std::max(0.001f, tone * tone * tone);
    // Keeps the corner in place at other rates: tone 0.5 gives 0.125 at 48 kHz and, with a pace of
    // 2, 1 - sqrt(0.875) = 0.065 for each frame.
    return pace == 1 || at48k >= 1 ? at48k : 1 - std::pow(1 - at48k, 1 / pace);
  };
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
        // The random factor lies between 1 - jitter and 1 + jitter, drawn anew for each frame.
        period = std::max(1.f, period * (1 + setup.jitter * (static_cast<float>(mRandom) * 0x1p-31f - 1)));
      }
      period = std::max(1.f, std::ceil(period) * setup.pace);
      takes = ++mCounter >= period;
      // The remainder is kept, so periods that aren't whole come out right on average: with 3.675
      // the counter takes at 4 and goes on from 0.325. The limit of 1 stops a period that suddenly
      // shrinks from causing a run of takes.
      if (takes) mCounter = std::clamp(mCounter - period, 0.f, 1.f);
    }
    const float frame = static_cast<float>(i + 1);
    const float mix = mCrushMix.slide.from + mCrushMix.step * frame;
    const float smooth = mAntiAlias.slide.from + mAntiAlias.step * frame;
    for (int c = 0; c < channels; ++c) {
      const float dry = rows[c][i];
      mSmoothed[c] += smooth * (dry - mSmoothed[c]);
      if (takes) mHeld[c] = mSmoothed[c];
      float wet = mHeld[c];
      // Rounds to the nearest step, alike on both sides of zero: with 4 steps 0.3 becomes 0.25 and
      // -0.3 becomes -0.25.
      if (setup.steps > 1) wet = std::trunc(wet * setup.steps + std::copysign(0.5f, wet)) / setup.steps;
      rows[c][i] = dry + mix * (wet - dry);
    }
  }
}
