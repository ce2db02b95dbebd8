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
  mCrossover.Arrive();
  mMix.Arrive();
  mCutoff.Arrive();
  mResonance.Arrive();
  mSettled = false;
}

void FXFilter::Apply(int index, double value) {
  const auto choice = [&](int items) {
    return std::clamp(static_cast<int>(std::lround(value)), 0, items - 1);
  };
  switch (index) {
    case kCutoff:
      mCutoff.To(value);
      break;
    case kResonance:
      mResonance.To(value / 100);
      break;
    case kType: {
      FilterSetup setup = mSetup;
      setup.type = static_cast<FilterType>(1 + choice(std::size(kTypes)));
      Become(setup);
      break;
    }
    case kStyle: {
      FilterSetup setup = mSetup;
      setup.style = static_cast<FilterStyle>(choice(std::size(kStyles)));
      Become(setup);
      break;
    }
    case kMix:
      mMix.SetPercent(value);
      break;
  }
  mSettled = false;
}

void FXFilter::Become(const FilterSetup& setup) {
  if (setup.type == mSetup.type && setup.style == mSetup.style) return;
  mOldFilter = mFilter;
  mOldSetup = mSetup;
  mSetup = setup;
  mCrossover = Glide(0);
  mCrossover.To(1);
}

void FXFilter::FillRows(int frames) {
  if (mSettled) return;
  mSettled = !mCutoff.Moving() && !mResonance.Moving();
  for (int i = 0; i < (mSettled ? kSlice : frames); ++i) {
    mCutoffs[i] = static_cast<float>(mCutoff.Next());
    mResonances[i] = static_cast<float>(mResonance.Next());
    ConditionFilter(mSetup.style, mSetup.sampleRate, mCutoffs[i], mResonances[i]);
  }
}

void FXFilter::Render(double* left, double* right, int frames) {
  for (int done = 0; done < frames; done += kSlice, left += kSlice, right += kSlice) {
    const int slice = std::min(kSlice, frames - done);
    FillRows(slice);
    const int count = mMix.FramesNeeded(slice);
    if (count == 0) continue;
    float filtered[2][kSlice], old[2][kSlice];
    double wet[2][kSlice];
    std::copy_n(left, count, filtered[0]);
    std::copy_n(right, count, filtered[1]);
    mFilter.Process(mSetup, filtered[0], filtered[1], mCutoffs, mResonances, count);
    if (mCrossover.Moving()) {
      std::copy_n(left, count, old[0]);
      std::copy_n(right, count, old[1]);
      mOldFilter.Process(mOldSetup, old[0], old[1], mCutoffs, mResonances, count);
      for (int i = 0; i < count && mCrossover.Moving(); ++i) {
        const auto part = static_cast<float>(mCrossover.Next());
        for (int side = 0; side < 2; ++side)
          filtered[side][i] = old[side][i] + part * (filtered[side][i] - old[side][i]);
      }
    }
    for (int side = 0; side < 2; ++side) std::copy_n(filtered[side], count, wet[side]);
    mMix.Apply(left, right, wet[0], wet[1], count);
  }
}
