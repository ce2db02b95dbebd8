#include "instrument/effects/units/mod_delay.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/units/eight_points.h"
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

const FXModDelay::Kind FXModDelay::kPhaser = {kSweepRoles, 10. / 48000, 5. / 48000, 0.25};
const FXModDelay::Kind FXModDelay::kFlanger = {kSweepRoles, 0.005, 0.003, 0.01};
const FXModDelay::Kind FXModDelay::kChorus = {kChorusRoles, 0.01, 0.01, 0.01};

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
  double delays[2][kSlice], wet[2][kSlice];
  if (mMix.Wakes()) {
    const EchoMix mix = mMix;
    Clear();
    mMix = mix;
  }
  const EightPoints& points = EightPoints::Get();
  const int span = static_cast<int>(kLongestSeconds * SampleRate());
  for (int count; frames > 0 && (count = mMix.FramesNeeded(std::min(frames, kSlice), span)) > 0;) {
    Sweep(delays[0], delays[1], count);
    for (int i = 0; i < count; ++i) {
      const double feedback = mFeedback.Next(), input = mMix.NextInput();
      wet[0][i] = points.Read(mLeft, delays[0][i]);
      wet[1][i] = points.Read(mRight, delays[1][i]);
      mLeft.Write(input * left[i] + feedback * wet[0][i]);
      mRight.Write(input * right[i] + feedback * wet[1][i]);
    }
    mMix.Apply(left, right, wet[0], wet[1], count);
    left += count;
    right += count;
    frames -= count;
  }
}

void FXModDelay::Sweep(double* left, double* right, int frames) {
  const double rate = SampleRate(), step = mRate / rate;
  const double range = mKind.sweepSeconds * rate, nearest = EightPoints::kNearest;
  double phase = mPhase, middles[kSlice], widths[kSlice];
  for (int i = 0; i < frames; ++i) {
    phase += step;
    if (phase >= 1) phase -= 1;
    const double ahead = phase + mKind.rightAhead;
    left[i] = phase;
    right[i] = ahead >= 1 ? ahead - 1 : ahead;
    middles[i] = mDelay.Next() * rate;
    widths[i] = range * mDepth.Next();
  }
  mPhase = phase;
  for (double* side : {left, right}) {
    for (int i = 0; i < frames; i += 2) {
      const Pair delay = LoadPair(middles + i) + LoadPair(widths + i) * SineOfTurn(LoadPair(side + i));
      StorePair(side + i, delay < nearest ? Pair{nearest, nearest} : delay);
    }
  }
}
