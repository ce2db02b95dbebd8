#include "instrument/effects/units/distortion.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using Row = FXParamRow;
enum Param { kDrive, kBias, kType, kTone, kVolume, kMix };
constexpr int kSilence = 64;  // frames after which a sound that comes is a new one
constexpr const char* kShapes[] = {"Soft", "Valve", "Hard", "Fuzz"};

using Point = FineShaper::Point;

// With their integrals.
Point Soft(double x) {
  const double size = std::abs(x), e = std::exp(-2 * size);
  return {x, std::copysign((1 - e) / (1 + e), x), size + std::log1p(e)};
}
Point Valve(double x) {
  const double size = std::abs(x);
  return {x, x / (1 + size), size - std::log1p(size)};
}
Point Hard(double x) {
  const double held = std::clamp(x, -1.0, 1.0);
  return {x, held, held * (x - 0.5 * held)};
}
Point Fuzz(double x) {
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
  mGain = std::pow(10, 2 * mDrive.Value());
  mKeep = std::pow(0.999, 48000 / SampleRate());
  FollowTone(mTone.Value());
  mResting = true;
  mLate = Glide(0);
  mLeft = mRight = {};
  for (RunOut& side : mOver) {
    side.SetSampleRate(SampleRate());
    side.Clear();
  }
}

void FXDistortion::Apply(int index, double value) {
  switch (index) {
    case kDrive:
      return mDrive.To(value / 100);
    case kBias:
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
      return mMix.To(value / 100);
  }
}

// At 48 kHz the filter goes the square of "Tone" with each frame, at other rates as far in the same time.
void FXDistortion::FollowTone(double tone) {
  mToned = 1 - std::pow(1 - std::min(tone * tone, 1.0), 48000 / SampleRate());
}

template <class Curve>
void FXDistortion::RenderCurve(double* left, double* right, int frames, Curve curve) {
  if (std::exchange(mOtherShape, false)) {
    for (Channel* channel : {&mLeft, &mRight}) {
      const double leap = channel->shaper.Become(curve);
      channel->tone += leap;
      channel->output += leap;
    }
  }
  // As if the sound had been like this before. Whoever leads over to it sees at once where it is heading.
  const auto begin = [&](Channel& channel, double x, double bias, bool anew) {
    if (anew) channel.output = 0, channel.tone = curve(bias * mGain).value;
    const double bent = curve((x + bias) * mGain).value;
    channel.output += bent - std::exchange(channel.tone, bent);
    channel.shaper.Begin(x, bias, mGain, curve);
  };
  for (int i = 0; i < frames; ++i) {
    if (mDrive.Moving()) mGain = std::pow(10, 2 * mDrive.Next());
    if (mTone.Moving()) FollowTone(mTone.Next());
    const double bias = mBias.Next(), volume = mVolume.Next(), mix = mMix.Next();
    const bool rests = mix < 0.0001;
    if (rests != mResting) {
      mResting = rests;
      mLate.To(!rests);
      if (!rests) begin(mLeft, left[i], bias, true), begin(mRight, right[i], bias, true);
    }
    if (left[i] == 0 && right[i] == 0) {
      ++mSilence;
    } else if (std::exchange(mSilence, 0) >= kSilence && !rests) {
      mLate = Glide(0);
      mLate.To(1);
      begin(mLeft, left[i], bias, false), begin(mRight, right[i], bias, false);
    }
    const bool waits = !rests || mLate.Moving();
    const double late = mLate.Next();
    if (!waits) continue;
    const auto run = [&](Channel& channel, double input) {
      const FineShaper::Result shaped = channel.shaper.Process(input, bias, mGain, curve);
      const double plain = input + late * (shaped.plain - input), last = channel.tone;
      channel.tone += (shaped.bent - channel.tone) * mToned;
      channel.output = mKeep * channel.output + channel.tone - last;
      return (1 - mix) * plain + mix * volume * channel.output;
    };
    left[i] = run(mLeft, left[i]);
    right[i] = run(mRight, right[i]);
  }
}

void FXDistortion::Render(double* left, double* right, int frames) {
  Bend(left, right, frames);
  mOver[0].Lead(left, frames, false);
  mOver[1].Lead(right, frames, false);
}

void FXDistortion::Bend(double* left, double* right, int frames) {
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
