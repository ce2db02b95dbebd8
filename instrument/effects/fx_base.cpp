/*
 * Stands between callers and the units' own Apply, Clear and Render, so that these needn't check
 * values, rates or input themselves.
 */
#include "instrument/effects/fx_base.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "support/dsp/finite.h"

FXBase::FXBase() {
  // NaN equals nothing, so the first SetParam gets through to Apply whatever its value.
  std::fill(std::begin(mValues), std::end(mValues), std::numeric_limits<double>::quiet_NaN());
}

void FXBase::Reset(double sampleRate) {
  if (!(sampleRate > 0) || !std::isfinite(sampleRate)) sampleRate = mSampleRate > 0 ? mSampleRate : 44100;
  if (sampleRate != mSampleRate) {
    mSampleRate = sampleRate;
    Prepare(sampleRate);
  }
  Clear();
}

double FXBase::Kept(double part) const {
  // At 96 kHz, 0.81 becomes 0.9: two frames leave 0.81 again.
  return std::pow(part, 48000 / mSampleRate);
}

void FXBase::SetParam(int index, double value) {
  if (index < 0 || index >= kMaxParams || !std::isfinite(value) || mValues[index] == value) return;
  mValues[index] = value;
  Apply(index, value);
}

void FXBase::Process(double* left, double* right, int frames) {
  if (frames <= 0 || mSampleRate <= 0) return;
  ZeroNonFinite(left, frames);
  ZeroNonFinite(right, frames);
  Render(left, right, frames);
  if (AllFinite(left, frames) && AllFinite(right, frames)) return;
  std::fill_n(left, frames, 0.0);
  std::fill_n(right, frames, 0.0);
  // mValues stays, so Clear must keep the settings: SetParam wouldn't pass the same values on
  // again.
  Clear();
}
