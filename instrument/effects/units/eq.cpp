/*
 * Runs both sides through three biquads in a row and blends the result with the dry sound. A
 * changed gain or slope makes Recalc work out new target coefficients and a step towards them, and
 * Render takes one step a frame for 256 frames. Clear must run once the sample rate is known,
 * since Apply only stores values before that.
 */
#include "instrument/effects/units/eq.h"

#include <algorithm>

#include "instrument/effects/texts.h"

namespace {

using Row = FXParamRow;
enum Param { kSlope, kLow, kMid, kHigh, kMix };
constexpr Row kRows[] = {
    Row::Number("EQ Slope", 0, 0, 1, 0).Shown(FXSlopeText),
    Row::Number("EQ Low", 0, -24, 24, 0.1, "dB"),
    Row::Number("EQ Mid", 0, -24, 24, 0.1, "dB"),
    Row::Number("EQ High", 0, -24, 24, 0.1, "dB"),
    Row::Percent("EQ Mix", 0),
};

constexpr double Biquad::*kCoefficients[] = {&Biquad::b0, &Biquad::b1, &Biquad::b2, &Biquad::a1, &Biquad::a2};

}  // namespace

const std::span<const FXParamRow> FXEq::kParams = kRows;

void FXEq::Clear() {
  Recalc();
  for (Band& band : mBands) {
    band.now = band.target;
    band.memory1 = band.memory2 = Stereo{};
  }
  // Recalc has just started a glide; the bands stand at their targets already, so it is cancelled.
  mGlideLeft = 0;
  mMix.Arrive();
}

void FXEq::Apply(int index, double value) {
  if (index == kMix) return mMix.SetPercent(value);
  if (index == kSlope)
    mSlope = value;
  else if (index <= kHigh)
    mGains[index - kLow] = value;
  else
    return;
  if (SampleRate() > 0) Recalc();
}

void FXEq::Recalc() {
  // Slope 0 gives 0.707, and slope 1 twice that, 1.414.
  const double quality = 0.707 * (1 + mSlope);
  // Headsets run at rates where the treble band would lie beyond what can be heard.
  const auto corner = [&](double hertz) { return 2 * M_PI * std::min(hertz / SampleRate(), 0.49); };
  const auto alpha = [&](double w) { return std::sin(w) / (2 * quality); };
  const double low = corner(100), mid = corner(1000), high = corner(5000);
  mBands[0].target = Biquad::LowShelf(low, mGains[0], alpha(low));
  mBands[1].target = Biquad::Peak(mid, mGains[1], alpha(mid));
  mBands[2].target = Biquad::HighShelf(high, mGains[2], alpha(high));
  // Starts over from where the coefficients are now, so a change during a glide makes no jump.
  mGlideLeft = kGlideFrames;
  for (Band& band : mBands)
    for (const auto c : kCoefficients) band.step.*c = (band.target.*c - band.now.*c) / kGlideFrames;
}

void FXEq::Render(double* left, double* right, int frames) {
  constexpr int kSlice = 64;
  double wetLeft[kSlice], wetRight[kSlice];
  for (int done = 0; done < frames; done += kSlice) {
    const int count = std::min(kSlice, frames - done);
    for (int i = 0; i < count; ++i) {
      if (mGlideLeft > 0) {
        --mGlideLeft;
        // The last frame takes the target itself, so that no rounding from the 255 additions
        // before it stays behind.
        for (Band& band : mBands)
          for (const auto c : kCoefficients)
            band.now.*c = mGlideLeft > 0 ? band.now.*c + band.step.*c : band.target.*c;
      }
      Stereo x = {left[done + i], right[done + i]};
      for (Band& band : mBands) {
        const Biquad& c = band.now;
        // Transposed direct form II: two memories a band, for both sides at once.
        const Stereo y = c.b0 * x + band.memory1;
        band.memory1 = c.b1 * x - c.a1 * y + band.memory2;
        band.memory2 = c.b2 * x - c.a2 * y;
        x = y;
      }
      wetLeft[i] = x[0];
      wetRight[i] = x[1];
    }
    mMix.Apply(left + done, right + done, wetLeft, wetRight, count);
  }
}
