#include "instrument/effects/units/distortion.h"

#include <algorithm>
#include <cmath>

namespace {

using Row = FXParamRow;
enum Param { kDrive, kBias, kType, kTone, kVolume, kMix };
constexpr const char* kShapes[] = {"Soft", "Valve", "Hard", "Fuzz"};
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
  mResting = true;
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

template <class Shape>
void FXDistortion::RenderShape(double* left, double* right, int frames, Shape shape) {
  for (int i = 0; i < frames; ++i) {
    if (mDrive.Moving()) mGain = std::pow(10, 2 * mDrive.Next());
    const double bias = mBias.Next(), tone = mTone.Next(), volume = mVolume.Next(), mix = mMix.Next();
    if (mix < 0.0001) {
      mResting = true;
      continue;
    }
    if (mResting) {
      mLeft = mRight = {shape(bias * mGain), 0};
      mResting = false;
    }
    const auto run = [&](Channel& channel, double input) {
      const double last = channel.tone;
      channel.tone += (shape((input + bias) * mGain) - channel.tone) * tone * tone;
      channel.output = 0.999 * channel.output + channel.tone - last;
      return (1 - mix) * input + mix * volume * channel.output;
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
      return RenderShape(left, right, frames, [](double x) { return std::tanh(x); });
    case 1:
      return RenderShape(left, right, frames, [](double x) { return x / (1 + std::abs(x)); });
    case 2:
      return RenderShape(left, right, frames, [](double x) { return std::clamp(x, -1.0, 1.0); });
    default:
      return RenderShape(left, right, frames, [](double x) { return 1.5 * std::sin(0.5 * x); });
  }
}
