#include "instrument/synth/waves/fine_wave.h"

#include <algorithm>

#include "instrument/synth/row_math.h"

namespace {

constexpr int kMost = 2 * kPieceFrames + 16;  // rows are written in sixteens
constexpr int kWarmUp = 24;                   // frames until a filter has forgotten where it began

constexpr auto kAhead = static_cast<float>(QuickHalfBand::kDelay);  // of the parts to what is heard

}  // namespace

void FineWave::Control::Spread(const float* row, float* out, int frames, float factor) {
  float all[kPast + kPieceFrames + 8];
  std::copy_n(past, kPast, all);
  std::copy_n(row, frames, all + kPast);
  Rows().Spread(out, all, factor, frames);
  std::copy_n(all + frames, kPast, past);
}

FineWave FineWave::RightSide() const {
  FineWave right = *this;
  if (mStereo) right.mFilters[0] = mFilters[1];
  right.mStereo = false;
  return right;
}

void FineWave::Play(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                    int frames) {
  WavePart halves[kMostWaveParts];
  for (int k = 0; k < count; ++k) {
    halves[k] = parts[k];
    halves[k].leftStep *= 0.5f;
    halves[k].rightStep *= 0.5f;
  }
  GenerateWave(request, halves, count, left, right, frames);
  for (int k = 0; k < count; ++k) parts[k].phase = halves[k].phase;
}

// A new wave waits where it begins.
void FineWave::Begin(const WaveRequest& request, WavePart* parts, int count, bool stereo) {
  mEarly = 0;
  mStep = {};
  const float still[8] = {};
  float left[8], right[8];
  WavePart same[kMostWaveParts];
  std::copy_n(parts, count, same);
  WaveRequest first = request;
  first.step = still;
  GenerateWave(first, same, count, left, stereo ? right : nullptr, 1);
  mFilters[0].Fill(left[0]);
  if (stereo) mFilters[1].Fill(right[0]);
}

// What the filter would remember if it had run before.
void FineWave::GoOn(const WaveRequest& request, WavePart* parts, int count, bool stereo) {
  mEarly = kAhead + 2;
  constexpr int kRow = 2 * kWarmUp + 8;
  const float perFrame = request.step[0];
  std::fill_n(mStep.past, kPast, perFrame);
  float step[kRow], offset[kRow], width[kRow], left[kRow], right[kRow];
  std::fill_n(step, kRow, 0.5f * perFrame);
  std::fill_n(offset, kRow, mOffset.past[0]);
  std::fill_n(width, kRow, mWidth.past[0]);
  WaveRequest before = request;
  before.step = step;
  if (request.offset) before.offset = offset;
  if (request.pulseWidth) before.pulseWidth = width;
  before.perFrame = 2;
  for (int k = 0; k < count; ++k) {
    parts[k].phase += ToWavePhase((kAhead - kWarmUp) * double{perFrame} * parts[k].ratio);
  }
  Play(before, parts, count, left, stereo ? right : nullptr, 2 * kWarmUp);
  for (int c = 0; c <= stereo; ++c) {
    const float* const sound = c ? right : left;
    for (int i = 0; i < 2 * kWarmUp; i += 2) mFilters[c].Join(sound[i], sound[i + 1]);
  }
}

void FineWave::Stop(WavePart* parts, int count, float step) {
  if (!mRuns) return;
  mRuns = false;
  for (int k = 0; k < count; ++k) parts[k].phase -= ToWavePhase(kAhead * double{step} * parts[k].ratio);
}

void FineWave::Process(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                       int frames, bool begins) {
  const bool stereo = right != nullptr;
  if (!mRuns) {
    std::fill_n(mOffset.past, kPast, request.offset ? request.offset[0] : 0);
    std::fill_n(mWidth.past, kPast, request.pulseWidth ? request.pulseWidth[0] : 0.5f);
    begins ? Begin(request, parts, count, stereo) : GoOn(request, parts, count, stereo);
  } else if (stereo && !mStereo) {
    mFilters[1] = mFilters[0];
  }
  mRuns = true;
  mStereo = stereo;

  float step[kMost], offset[kMost], width[kMost], sound[2][kMost];
  WaveRequest fine = request;
  const float pace = mEarly > 0 ? 0.5f * (1 - kCatchUp) : 0.5f;
  mEarly -= kCatchUp * static_cast<float>(frames);
  mStep.Spread(request.step, step, frames, pace);
  fine.step = step;
  fine.perFrame = 2;
  if (request.offset) {
    mOffset.Spread(request.offset, offset, frames);
    fine.offset = offset;
  }
  if (request.pulseWidth) {
    mWidth.Spread(request.pulseWidth, width, frames);
    fine.pulseWidth = width;
  }
  Play(fine, parts, count, sound[0], right ? sound[1] : nullptr, 2 * frames);
  for (int k = 0; k < count; ++k) parts[k].MoveGains(frames);

  for (int c = 0; c <= stereo; ++c) {
    float* const out = c ? right : left;
    for (int i = 0; i < frames; ++i) {
      out[i] = static_cast<float>(mFilters[c].Join(sound[c][2 * i], sound[c][2 * i + 1]));
    }
  }
}
