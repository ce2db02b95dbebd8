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
  mNow = mTarget;
  mMoving = false;
  mGain = std::pow(10, 2 * mNow.drive);
  mResting = true;
}

void FXDistortion::Apply(int index, double value) {
  switch (index) {
    case kDrive:
      mTarget.drive = value / 100;
      break;
    case kBias:
      mTarget.bias = value / 500;
      break;
    case kType:
      mType = static_cast<int>(std::lround(value));
      break;
    case kTone:
      mTarget.tone = value / 100;
      break;
    case kVolume:
      mTarget.volume = value / 100;
      break;
    case kMix:
      mTarget.mix = value / 100;
      break;
  }
  mMoving = true;
}

void FXDistortion::Smooth() {
  const Values last = mNow;
  const auto step = [](double& now, double target) { now += 0.1 * (target - now); };
  step(mNow.drive, mTarget.drive);
  step(mNow.bias, mTarget.bias);
  step(mNow.tone, mTarget.tone);
  step(mNow.volume, mTarget.volume);
  step(mNow.mix, mTarget.mix);
  if (mNow.drive != last.drive) mGain = std::pow(10, 2 * mNow.drive);
  mMoving = mNow.drive != last.drive || mNow.bias != last.bias || mNow.tone != last.tone ||
            mNow.volume != last.volume || mNow.mix != last.mix;
}

template <class Shape>
void FXDistortion::RenderShape(double* left, double* right, int frames, Shape shape) {
  for (int i = 0; i < frames; ++i) {
    if (mMoving) Smooth();
    if (mNow.mix < 0.0001) {
      mResting = true;
      continue;
    }
    if (mResting) {
      mLeft = mRight = {shape(mNow.bias * mGain), 0};
      mResting = false;
    }
    const double tone = mNow.tone * mNow.tone;
    const auto run = [&](Channel& channel, double input) {
      const double last = channel.tone;
      channel.tone += (shape((input + mNow.bias) * mGain) - channel.tone) * tone;
      channel.output = 0.999 * channel.output + channel.tone - last;
      return (1 - mNow.mix) * input + mNow.mix * mNow.volume * channel.output;
    };
    left[i] = run(mLeft, left[i]);
    right[i] = run(mRight, right[i]);
  }
}

void FXDistortion::Render(double* left, double* right, int frames) {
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
