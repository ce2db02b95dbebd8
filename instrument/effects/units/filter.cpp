/*
 * Plays both sides through a resonant filter whose cutoff and resonance glide, and mixes the
 * result with the dry sound. Render cuts the block into slices: Follow takes up a newly chosen
 * type or style, Listen decides whether the filter sounds, fades or rests, FillRows lays out
 * cutoff and resonance, and RenderSlice filters and mixes. The order matters, since Follow and
 * Listen may reset the filter and Listen may shorten the slice. Settings wait in mWanted until the
 * filter starts empty or changes over.
 */
#include "instrument/effects/units/filter.h"

#include <algorithm>
#include <cmath>

#include "support/dsp/eased.h"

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

constexpr double kSilence = 1e-5;               // an input that is softer sets nothing ringing
constexpr double kPatience = 0.5, kFading = 1;  // seconds
constexpr double kReturning = 256;              // frames

}  // namespace

const std::span<const FXParamRow> FXFilter::kParams = kRows;

// Both setups take it, so the running filter changes at once; Follow compares type and style
// alone.
void FXFilter::SetFilterOversampling(int factor) {
  mSetup.oversampling = mWanted.oversampling = std::max(factor, 1);
}

void FXFilter::Clear() {
  mWanted.sampleRate = static_cast<float>(SampleRate());
  BeginEmpty();
  mMix.Arrive();
  mCutoff.Arrive();
  mResonance.Arrive();
}

void FXFilter::BeginEmpty() {
  mSetup = mWanted;
  mFilter.Reset();
  mSwelled = kSwell;
  mCrossed = kCross;
  mSilence = 0;
  mRinging = 1;
  mRests = mSettled = false;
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
      // The listed types start at 1, so choice 2, the high-pass, becomes 3.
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
    BeginEmpty();
    // Only the input swells here; there is no old filter to cross from.
    mSwelled = 0;
    return;
  }
  // A change that is under way is finished first; mWanted keeps the latest choice meanwhile.
  if (Changes() || (mWanted.type == mSetup.type && mWanted.style == mSetup.style)) return;
  mOldFilter = mFilter;
  mOldSetup = mSetup;
  mSetup = mWanted;
  mFilter.Reset();
  mSwelled = mCrossed = 0;
  mSettled = false;
}

int FXFilter::Listen(const double* left, const double* right, int frames) {
  const auto sounds = [&](int i) { return std::max(std::abs(left[i]), std::abs(right[i])) > kSilence; };
  if (mRinging == 0) {
    int silent = 0;
    while (silent < frames && !sounds(silent)) ++silent;
    mFades = false;
    // Stops short of the first audible frame, so that the filter starts empty exactly there on the
    // next call.
    if (silent > 0) return silent;
    BeginEmpty();
  }
  // At 48 kHz: 24000 frames of silence, then a fall of 1/48000 a frame, which takes a second.
  const double patience = kPatience * SampleRate(), fall = 1 / (kFading * SampleRate());
  mFades = mRinging < 1 || mSilence + frames > patience;
  if (!mFades) {
    int last = frames - 1;
    while (last >= 0 && !sounds(last)) --last;
    // Counts from the last audible frame: in a slice of 64 with the last sound at frame 60, that
    // is 3.
    mSilence = last < 0 ? mSilence + frames : frames - 1 - last;
    return frames;
  }
  for (int i = 0; i < frames; ++i) {
    mSilence = sounds(i) ? 0 : mSilence + 1;
    mRinging =
        mSilence > patience ? std::max(mRinging - fall, 0.0) : std::min(mRinging + 1 / kReturning, 1.0);
    mHeard[i] = Eased(mRinging);
    // Ends the slice where the fade reaches 0; the next one finds the filter at rest.
    if (mRinging == 0) return i + 1;
  }
  return frames;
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
  // Once nothing moves, a whole slice is written even if fewer frames are due, as later slices of
  // other lengths reuse it.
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
    // No slice straddles the end of a swell or a crossing, so one answer to either holds for all
    // its frames.
    if (mSwelled < kSwell) count = std::min(count, kSwell - mSwelled);
    if (mCrossed < kCross) count = std::min(count, kCross - mCrossed);
    if (needed > 0) count = Listen(left, right, count);
    // Done even with the mix closed, so that the glides keep moving.
    FillRows(count);
    mRests = needed < count;
    if (needed == 0) continue;
    RenderSlice(left, right, std::min(needed, count));
  }
}

void FXFilter::RenderSlice(double* left, double* right, int frames) {
  double wet[2][kSlice] = {};
  // At rest the wet side is silence. In the slice where a fade reaches 0, mFades is still set and
  // the filter runs.
  if (mRinging == 0 && !mFades) return mMix.Apply(left, right, wet[0], wet[1], frames);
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
      // While the new filter swells, the old one alone is heard.
      const float part = swells ? 0 : Eased(static_cast<float>(mCrossed + i) / kCross);
      for (int side = 0; side < 2; ++side)
        filtered[side][i] = old[side][i] + part * (filtered[side][i] - old[side][i]);
    }
  }
  (swells ? mSwelled : mCrossed) += swells || crosses ? frames : 0;
  for (int side = 0; side < 2; ++side)
    for (int i = 0; i < frames; ++i)
      wet[side][i] = mFades ? mHeard[i] * filtered[side][i] : filtered[side][i];
  mMix.Apply(left, right, wet[0], wet[1], frames);
}
