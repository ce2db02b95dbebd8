#include "instrument/synth/waves/fine_wave.h"

#include <algorithm>

#include "support/dsp/half_band.h"

namespace {
constexpr int kMost = 2 * kPieceFrames + 8;  // rows are read in eights
}

void FineWave::Control::Spread(const float* row, float* out, int frames) {
  float a = past[0], b = past[1], c = past[2];
  for (int i = 0; i < frames; ++i) {
    const float d = row[i];
    out[2 * i] = b;
    out[2 * i + 1] = 0.5625f * (b + c) - 0.0625f * (a + d);
    a = b, b = c, c = d;
  }
  std::fill_n(out + 2 * frames, 8, b);
  past[0] = a, past[1] = b, past[2] = c;
}

FineWave FineWave::RightSide() const {
  FineWave right = *this;
  if (mStereo) std::copy_n(mBefore[1], kMemory, right.mBefore[0]);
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
  std::fill_n(mBefore[0], kMemory, left[0]);
  if (stereo) std::fill_n(mBefore[1], kMemory, right[0]);
}

// What the filter would remember if it had run before.
void FineWave::GoOn(const WaveRequest& request, WavePart* parts, int count, bool stereo) {
  mEarly = kAhead + 2;
  constexpr int kRow = kMemory + 10;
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
    parts[k].phase += ToWavePhase((kAhead - kMemory / 2) * double{perFrame} * parts[k].ratio);
  }
  Play(before, parts, count, left, stereo ? right : nullptr, kMemory);
  std::copy_n(left, kMemory, mBefore[0]);
  if (stereo) std::copy_n(right, kMemory, mBefore[1]);
}

void FineWave::Stop(WavePart* parts, int count, float step) {
  if (!mRuns) return;
  mRuns = false;
  for (int k = 0; k < count; ++k) parts[k].phase -= ToWavePhase(kAhead * double{step} * parts[k].ratio);
}

void FineWave::Process(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                       int frames, bool begins) {
  static const std::array<float, kPairs> weights = HalfBandWeights<kPairs>(7);
  const bool stereo = right != nullptr;
  if (!mRuns) {
    std::fill_n(mOffset.past, kPast, request.offset ? request.offset[0] : 0);
    std::fill_n(mWidth.past, kPast, request.pulseWidth ? request.pulseWidth[0] : 0.5f);
    begins ? Begin(request, parts, count, stereo) : GoOn(request, parts, count, stereo);
  } else if (stereo && !mStereo) {
    std::copy_n(mBefore[0], kMemory, mBefore[1]);
  }
  mRuns = true;
  mStereo = stereo;

  float step[kMost], offset[kMost], width[kMost], sound[2][kMemory + kMost];
  WaveRequest fine = request;
  mStep.Spread(request.step, step, frames);
  const float pace = mEarly > 0 ? 0.5f * (1 - kCatchUp) : 0.5f;
  mEarly -= kCatchUp * static_cast<float>(frames);
  for (int i = 0; i < 2 * frames + 8; ++i) step[i] *= pace;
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
  Play(fine, parts, count, sound[0] + kMemory, right ? sound[1] + kMemory : nullptr, 2 * frames);
  for (int k = 0; k < count; ++k) parts[k].MoveGains(frames);

  for (int c = 0; c <= stereo; ++c) {
    float* const s = sound[c];
    float* const out = c ? right : left;
    std::copy_n(mBefore[c], kMemory, s);
    for (int i = 0; i < frames; ++i) {
      const float* const middle = s + 2 * i + 2 * kPairs;
      float sum = 0.5f * middle[0];
      for (int k = 0; k < kPairs; ++k) sum += weights[k] * (middle[-2 * k - 1] + middle[2 * k + 1]);
      out[i] = sum;
    }
    std::copy_n(s + 2 * frames, kMemory, mBefore[c]);
  }
}
