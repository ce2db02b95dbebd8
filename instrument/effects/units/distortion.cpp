/*
 * Drives the input into one of four curves, then filters it, removes the constant part and mixes
 * it with the plain sound. Apply sets gliding targets, and Bend picks the curve for RenderCurve,
 * which does the work frame by frame. While the mix is closed the shapers rest, and their memories
 * are set up afresh when it opens. The plain sound goes through mWait, so that it can be as late
 * as the bent one.
 */
#include "instrument/effects/units/distortion.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using Row = FXParamRow;
enum Param { kDrive, kBias, kType, kTone, kVolume, kMix };
constexpr double kLeastMix = 0.0001;
constexpr const char* kShapes[] = {"Soft", "Valve", "Hard", "Fuzz"};

using Point = FineShaper::Point;

// With their integrals.
Point Soft(double x) {
  // (1 - e) / (1 + e) is tanh, and the integral is ln(cosh x) + ln 2. Written this way nothing
  // overflows at high drive, as cosh would.
  const double size = std::abs(x), e = std::exp(-2 * size);
  return {x, std::copysign((1 - e) / (1 + e), x), size + std::log1p(e)};
}
Point Valve(double x) {
  const double size = std::abs(x);
  return {x, x / (1 + size), size - std::log1p(size)};
}
Point Hard(double x) {
  const double held = std::clamp(x, -1.0, 1.0);
  // Gives x * x / 2 inside the limits and |x| - 0.5 outside, which meet at 1: an x of 3 gives 2.5.
  return {x, held, held * (x - 0.5 * held)};
}
Point Fuzz(double x) {
  // Folds back instead of levelling off: the value peaks at 1.5 where x is pi and is 0 again at 2
  // pi.
  return {x, 1.5 * std::sin(0.5 * x), -3 * std::cos(0.5 * x)};
}

constexpr Row kRows[] = {
    Row::Percent("Dist Drive", 0),
    Row::Number("Dist Bias", 0, -100, 100, 0, "%"),
    Row::Choice("Dist Type", kShapes).In("Dist"),
    Row::Percent("Dist Tone", 50),
    Row::Percent("Dist Volume", 100),
    Row::Percent("Dist Mix", 0),
};

}  // namespace

const std::span<const FXParamRow> FXDistortion::kParams = kRows;

void FXDistortion::Clear() {
  for (SoftGlide* value : {&mDrive, &mBias, &mTone, &mVolume, &mMix}) value->Arrive();
  // Drive 0 gives a gain of 1, half gives 10 and full gives 100. The glides have to arrive first,
  // since their values are read here.
  mGain = std::pow(10, 2 * mDrive.Value());
  mKeep = Kept(0.999);
  FollowTone(mTone.Value());
  mResting = true;
  mHasHeard = false;
  mWait.Clear(IsLate());
  mLeft = mRight = {};
  for (RunOut& side : mOver) {
    side.SetSampleRate(SampleRate());
    side.Clear();
  }
}

void FXDistortion::JoinSound() {
  // Lets the memories begin from the sound that comes in, not from silence.
  mHasHeard = true;
  mWait.Clear(mStaysLate);
  mWait.To(IsLate());
}

void FXDistortion::Apply(int index, double value) {
  switch (index) {
    case kDrive:
      return mDrive.To(value / 100);
    case kBias:
      // 100 % shifts the input by 0.2, before the gain.
      return mBias.To(value / 500);
    case kType:
      mType = static_cast<int>(std::lround(value));
      mOtherShape = true;
      for (RunOut& side : mOver) side.Jump();
      return;
    case kTone:
      return mTone.To(value / 100);
    case kVolume:
      return mVolume.To(value / 100);
    case kMix:
      mMix.To(value / 100);
      // Goes by the target of the mix and not by its glide, so IsLate changes as soon as the
      // parameter does.
      mIsHeard = value / 100 >= kLeastMix;
      return mWait.To(IsLate());
  }
}

// At 48 kHz the filter goes the square of "Tone" with each frame, at other rates as far in the same time.
void FXDistortion::FollowTone(double tone) {
  mToned = 1 - Kept(1 - std::min(tone * tone, 1.0));
}

bool FXDistortion::Moves() const {
  return mDrive.Moving() || mBias.Moving() || mTone.Moving() || mVolume.Moving() || mMix.Moving();
}

template <class Curve>
void FXDistortion::RenderCurve(double* left, double* right, int frames, Curve curve) {
  if (std::exchange(mOtherShape, false)) {
    for (Channel* channel : {&mLeft, &mRight}) {
      const double leap = channel->shaper.Become(curve);
      channel->tone += leap;
      // The output follows only the steps that the tone makes in run, so a leap made outside it
      // has to be added here as well.
      channel->output += leap;
    }
  }
  // As if the sound had been like this before, or as if there had been none.
  const auto begin = [&](Channel& channel, double x, double bias) {
    if (!mHasHeard) x = 0;
    channel.tone = curve((x + bias) * mGain).value;
    // The bias alone would leave this constant, which the DC blocker would have removed by now.
    // With Hard, a gain of 1, a bias of 0.2 and an input of 0.5, the tone begins at 0.7 and the
    // output at 0.5.
    channel.output = channel.tone - curve(bias * mGain).value;
    channel.shaper.Begin(x, bias, mGain, curve);
  };
  for (int i = 0; i < frames; ++i) {
    if (mDrive.Moving()) mGain = std::pow(10, 2 * mDrive.Next());
    if (mTone.Moving()) FollowTone(mTone.Next());
    const double bias = mBias.Next(), volume = mVolume.Next(), mix = mMix.Next();
    // Kept before mWait replaces the samples: the shaper needs the input as it came, the mix the
    // delayed one.
    const double input[2] = {left[i], right[i]};
    mWait.Next(left[i], right[i]);
    const bool rests = mix < kLeastMix;
    if (std::exchange(mResting, rests) && !rests) begin(mLeft, input[0], bias), begin(mRight, input[1], bias);
    mHasHeard = true;
    if (rests) continue;
    const auto run = [&](Channel& channel, double x, double plain) {
      const double bent = channel.shaper.Process(x, bias, mGain, curve), last = channel.tone;
      channel.tone += (bent - channel.tone) * mToned;
      // Adds only the tone's change and lets the rest fade, so a constant level dies away.
      channel.output = mKeep * channel.output + channel.tone - last;
      return (1 - mix) * plain + mix * volume * channel.output;
    };
    left[i] = run(mLeft, input[0], left[i]);
    right[i] = run(mRight, input[1], right[i]);
  }
}

void FXDistortion::Render(double* left, double* right, int frames) {
  Bend(left, right, frames);
  mOver[0].Lead(left, frames, false);
  mOver[1].Lead(right, frames, false);
}

void FXDistortion::Bend(double* left, double* right, int frames) {
  // The short way is open only if no glide is moving, because the glides step in RenderCurve.
  if (mResting && mMix.Value() < kLeastMix && !Moves()) {
    mHasHeard = true;
    return mWait.Process(left, right, frames);
  }
  switch (mType) {
    case 0:
      return RenderCurve(left, right, frames, Soft);
    case 1:
      return RenderCurve(left, right, frames, Valve);
    case 2:
      return RenderCurve(left, right, frames, Hard);
    default:
      return RenderCurve(left, right, frames, Fuzz);
  }
}
