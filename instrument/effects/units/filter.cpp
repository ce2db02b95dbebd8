#include "instrument/effects/units/filter.h"

#include <algorithm>
#include <cmath>

namespace {

using Row = FXParamRow;
enum Param { kCutoff, kResonance, kType, kStyle, kMix };
constexpr const char* kTypes[] = {"LP", "BP", "HP"};
constexpr const char* kStyles[] = {"LDDR", "Diode", "SVar", "90DEG"};
constexpr Row kRows[] = {
    Row::Number("FX Filter Cutoff", 1000, 20, 20000, 1, "Hz").Curved(2).In("Filter"),
    Row::Percent("FX Filter Reso", 0),
    Row::Choice("FX Filter Type", kTypes).In("Filter"),
    Row::Choice("Filter Style", kStyles),
    Row::Percent("FX Filter Mix", 0),
};

}  // namespace

const std::span<const FXParamRow> FXFilter::kParams = kRows;

void FXFilter::SetFilterOversampling(int factor) {
  mSetup.oversampling = std::max(factor, 1);
}

void FXFilter::Clear() {
  mSetup.sampleRate = static_cast<float>(SampleRate());
  mFilter.Reset();
  mMix.Arrive();
  mCutoffNow = mCutoff;
  mResonanceNow = mResonance;
  mMoving = true;  // the rows are to be filled
}

void FXFilter::Apply(int index, double value) {
  const auto choice = [&](int items) {
    return std::clamp(static_cast<int>(std::lround(value)), 0, items - 1);
  };
  switch (index) {
    case kCutoff:
      mCutoff = value;
      break;
    case kResonance:
      mResonance = value / 100;
      break;
    case kType:
      mSetup.type = static_cast<FilterType>(1 + choice(std::size(kTypes)));
      break;
    case kStyle:
      mSetup.style = static_cast<FilterStyle>(choice(std::size(kStyles)));
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
  mMoving = true;
}

// Cutoff and resonance go a tenth of their way each frame.
void FXFilter::Smooth(int frames) {
  if (!mMoving) return;
  const double cutoffBefore = mCutoffNow, resonanceBefore = mResonanceNow;
  for (int i = 0; i < frames; ++i) {
    mCutoffNow += 0.1 * (mCutoff - mCutoffNow);
    mResonanceNow += 0.1 * (mResonance - mResonanceNow);
    mCutoffs[i] = static_cast<float>(mCutoffNow);
    mResonances[i] = static_cast<float>(mResonanceNow);
    ConditionFilter(mSetup.style, mSetup.sampleRate, mCutoffs[i], mResonances[i]);
  }
  if (mCutoffNow != cutoffBefore || mResonanceNow != resonanceBefore) return;
  mMoving = false;
  std::fill_n(mCutoffs, kSlice, mCutoffs[0]);
  std::fill_n(mResonances, kSlice, mResonances[0]);
}

void FXFilter::Render(double* left, double* right, int frames) {
  for (int done = 0; done < frames; done += kSlice, left += kSlice, right += kSlice) {
    const int slice = std::min(kSlice, frames - done);
    Smooth(slice);
    const int count = mMix.FramesNeeded(slice);
    if (count == 0) continue;
    float filtered[2][kSlice];
    double wet[2][kSlice];
    std::copy_n(left, count, filtered[0]);
    std::copy_n(right, count, filtered[1]);
    mFilter.Process(mSetup, filtered[0], filtered[1], mCutoffs, mResonances, count);
    for (int side = 0; side < 2; ++side) std::copy_n(filtered[side], count, wet[side]);
    mMix.Apply(left, right, wet[0], wet[1], count);
  }
}
