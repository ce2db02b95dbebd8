#include "instrument/effects/units/filter.h"
#include "support/dsp/eased.h"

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
  mSetup.oversampling = mWanted.oversampling = std::max(factor, 1);
}

void FXFilter::Clear() {
  mWanted.sampleRate = static_cast<float>(SampleRate());
  mSetup = mWanted;
  mFilter.Reset();
  mSwelled = kSwell;
  mCrossed = kCross;
  mRests = false;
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
    case kType:
      mWanted.type = static_cast<FilterType>(1 + choice(std::size(kTypes)));
      break;
    case kStyle:
      mWanted.style = static_cast<FilterStyle>(choice(std::size(kStyles)));
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
  mSettled = false;
}

void FXFilter::Follow() {
  if (mRests) {  // the mix brings it in
    mSetup = mWanted;
    mFilter.Reset();
    mSwelled = 0;
    mCrossed = kCross;
    mRests = mSettled = false;
    return;
  }
  if (Changes() || (mWanted.type == mSetup.type && mWanted.style == mSetup.style)) return;
  mOldFilter = mFilter;
  mOldSetup = mSetup;
  mSetup = mWanted;
  mFilter.Reset();
  mSwelled = mCrossed = 0;
  mSettled = false;
}

void FXFilter::Swell(float* const* sides, int frames) const {
  for (int i = 0; i < std::min(frames, kSwell - mSwelled); ++i) {
    const float part = Eased(static_cast<float>(mSwelled + i) / kSwell);
    for (int side = 0; side < 2; ++side) sides[side][i] *= part;
  }
}

void FXFilter::FillRows(int frames) {
  if (mSettled) return;
  const bool crosses = mCrossed < kCross;
  mSettled = !mCutoff.Moving() && !mResonance.Moving() && !crosses;
  for (int i = 0; i < (mSettled ? kSlice : frames); ++i) {
    const auto hertz = static_cast<float>(mCutoff.Next()), resonance = static_cast<float>(mResonance.Next());
    const auto fill = [&](Rows& rows, const FilterSetup& setup) {
      rows.cutoff[i] = hertz;
      rows.resonance[i] = resonance;
      ConditionFilter(setup.style, setup.sampleRate, rows.cutoff[i], rows.resonance[i]);
    };
    fill(mRows, mSetup);
    if (crosses) fill(mOldRows, mOldSetup);
  }
}

void FXFilter::Render(double* left, double* right, int frames) {
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    count = std::min(kSlice, frames);
    const int needed = mMix.FramesNeeded(count);
    if (needed > 0) Follow();
    if (mSwelled < kSwell) count = std::min(count, kSwell - mSwelled);
    if (mCrossed < kCross) count = std::min(count, kCross - mCrossed);
    FillRows(count);
    mRests = needed < count;
    if (needed == 0) continue;
    RenderSlice(left, right, std::min(needed, count));
  }
}

void FXFilter::RenderSlice(double* left, double* right, int frames) {
  float filtered[2][kSlice], old[2][kSlice];
  float* const sides[2] = {filtered[0], filtered[1]};
  std::copy_n(left, frames, filtered[0]);
  std::copy_n(right, frames, filtered[1]);
  const bool swells = mSwelled < kSwell, crosses = mCrossed < kCross;
  if (swells) Swell(sides, frames);
  mFilter.Process(mSetup, filtered[0], filtered[1], mRows.cutoff, mRows.resonance, frames);
  if (crosses) {
    std::copy_n(left, frames, old[0]);
    std::copy_n(right, frames, old[1]);
    mOldFilter.Process(mOldSetup, old[0], old[1], mOldRows.cutoff, mOldRows.resonance, frames);
    for (int i = 0; i < frames; ++i) {
      const float part = swells ? 0 : Eased(static_cast<float>(mCrossed + i) / kCross);
      for (int side = 0; side < 2; ++side)
        filtered[side][i] = old[side][i] + part * (filtered[side][i] - old[side][i]);
    }
  }
  (swells ? mSwelled : mCrossed) += swells || crosses ? frames : 0;
  double wet[2][kSlice];
  for (int side = 0; side < 2; ++side) std::copy_n(filtered[side], frames, wet[side]);
  mMix.Apply(left, right, wet[0], wet[1], frames);
}
