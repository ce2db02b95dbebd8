#include "instrument/effects/units/mod_delay.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/units/sine.h"

namespace {

using Row = FXParamRow;
constexpr Row kPhaserRows[] = {
    Row::Number("Phaser Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Phaser Depth", 50),
    Row::Percent("Phaser Feedback", 0),
    Row::Percent("Phaser Mix", 0),
};
constexpr Row kFlangerRows[] = {
    Row::Number("Flanger Rate", 0.2, 0.01, 5, 0.01, "Hz"),
    Row::Percent("Flanger Depth", 50),
    Row::Percent("Flanger Feedback", 50),
    Row::Percent("Flanger Mix", 0),
};
constexpr Row kChorusRows[] = {
    Row::Number("Chorus Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Chorus Depth", 50),
    Row::Number("Chorus Delay", 10, 1, 50, 0.1, "ms"),
    Row::Whole("Chorus Voices", 2, 1, 8),  // kept for saved sounds; one voice a side always plays
    Row::Percent("Chorus Mix", 0),
};

}  // namespace

const std::span<const FXParamRow> FXPhaser::kParams = kPhaserRows, FXFlanger::kParams = kFlangerRows,
                                  FXChorus::kParams = kChorusRows;

namespace {

constexpr double kLongestSeconds = 0.06;  // the chorus at its longest, fully swept

}  // namespace

const FXModDelay::Kind FXModDelay::kPhaser = {kSweepRoles, 10, 0, 5, 0, 0.25};
const FXModDelay::Kind FXModDelay::kFlanger = {kSweepRoles, 0, 0.005, 0, 0.003, 0.01};
const FXModDelay::Kind FXModDelay::kChorus = {kChorusRoles, 0, 0.01, 0, 0.01, 0.01};

void FXModDelay::Prepare(double sampleRate) {
  const int longest = static_cast<int>(kLongestSeconds * sampleRate) + 16;
  mLeft.Resize(longest);
  mRight.Resize(longest);
}

void FXModDelay::Clear() {
  mLeft.Clear();
  mRight.Clear();
  mPhase = 0;
  mDepth.Arrive();
  mDelay.Arrive();
  mFeedback.Arrive();
  mMix.Arrive();
}

void FXModDelay::PrepareForRender() {
  mLeft.Touch();
  mRight.Touch();
}

void FXModDelay::Apply(int index, double value) {
  if (index >= static_cast<int>(mKind.params.size())) return;
  switch (mKind.params[index]) {
    case kRate:
      mRate = value;
      break;
    case kDepth:
      mDepth.To(value / 100);
      break;
    // At 1 a tone that fits the delay would grow for ever.
    case kFeedback:
      mFeedback.To(std::min(value / 100, 0.99));
      break;
    case kDelay:
      mDelay.To(value * 0.001);
      break;
    case kVoices:
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
}

void FXModDelay::Render(double* left, double* right, int frames) {
  constexpr int kSlice = 64;
  double delays[2][kSlice], wet[2][kSlice];
  frames = mMix.FramesNeeded(frames);
  for (int done = 0; done < frames; done += kSlice) {
    const int count = std::min(kSlice, frames - done);
    Sweep(delays[0], delays[1], count);
    for (int i = 0; i < count; ++i) {
      const double feedback = mFeedback.Next();
      wet[0][i] = mLeft.Read(delays[0][i]);
      wet[1][i] = mRight.Read(delays[1][i]);
      mLeft.Write(left[done + i] + feedback * wet[0][i]);
      mRight.Write(right[done + i] + feedback * wet[1][i]);
    }
    mMix.Apply(left + done, right + done, wet[0], wet[1], count);
  }
}

void FXModDelay::Sweep(double* left, double* right, int frames) {
  const double rate = SampleRate(), step = mRate / rate;
  const double range = mKind.sweepFrames + mKind.sweepSeconds * rate;
  double phase = mPhase;
  for (int i = 0; i < frames; ++i) {
    phase += step;
    if (phase >= 1) phase -= 1;
    double ahead = phase + mKind.rightAhead;
    if (ahead >= 1) ahead -= 1;
    const double middle = mKind.frames + mDelay.Next() * rate, width = range * mDepth.Next();
    left[i] = middle + width * SineOfTurn(phase);
    right[i] = middle + width * SineOfTurn(ahead);
  }
  mPhase = phase;
}
