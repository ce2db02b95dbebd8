/*
 * Plays a modulated wave at a multiple of the heard rate and halves it back stage by stage. For
 * each stretch, Way::Play spreads the modulators to the fine rate, Read generates the wave and
 * Join filters it down. The filters and the modulators' history carry over between calls. When the
 * number of stages changes in a sounding note, Process keeps the old Way and fades from it to the
 * new one, each with its own phases.
 */
#include "instrument/synth/waves/fine_wave.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "instrument/synth/row_math.h"
#include "support/dsp/eased.h"

namespace {

constexpr int kWarmUp = 24;  // frames until the filters have forgotten where they began
constexpr int kFadeFrames = 512;
constexpr float kCatchUp = 1 / 256.f;  // 7 cents

// Each stage takes half as long as the one before.
constexpr double Frames(double ofFirstStage, int stages) {
  return stages > 0 ? ofFirstStage * (2 - 2.0 / (1 << stages)) : 0;
}
// By how much the parts are before what is heard, and by how much that is behind the modulators' frames.
constexpr double Ahead(int stages) {
  return Frames(QuickHalfBand::kDelay, stages);
}
constexpr float Late(int stages) {
  return static_cast<float>(Frames(QuickHalfBand::kDelay + 2, stages));
}

void MovePhases(WavePart* parts, int count, double cycles) {
  for (int k = 0; k < count; ++k) parts[k].phase += ToWavePhase(cycles * parts[k].ratio);
}

}  // namespace

// Rounds down to a power of two and counts its doublings: 6 gives two stages, 0 or less gives
// none, 32 stops at four.
int FineWave::StagesFor(int oversampling) {
  return std::min(std::countr_zero(std::bit_floor(static_cast<unsigned>(std::max(oversampling, 1)))),
                  kMostStages);
}

void FineWave::Way::Control::Rest(int stage, float value, float factor) {
  for (; stage < kMostStages; ++stage, value *= factor) std::fill_n(past[stage], kPast, value);
}

// Each stage doubles the frames and feeds the next. The input is copied behind the last kPast
// values first, since out is both source and target from the second stage on; its end is kept for
// the next call.
void FineWave::Way::Control::Spread(const float* row, float* out, int frames, int stages, float first,
                                    float others) {
  for (int s = 0; s < stages; ++s, frames *= 2) {
    float all[kPast + kRow / 2 + 8];
    std::copy_n(past[s], kPast, all);
    std::copy_n(s == 0 ? row : out, frames, all + kPast);
    Rows().Spread(out, all, s == 0 ? first : others, frames);
    std::copy_n(all + frames, kPast, past[s]);
  }
}

FineWave::Way FineWave::Way::RightSide() const {
  Way right = *this;
  // A Way that plays one channel uses the first set of filters, so the right channel's state moves
  // there.
  if (mStereo) std::copy_n(mFilters[1], kMostStages, right.mFilters[0]);
  right.mStereo = false;
  return right;
}

// The parts know their pitch and gains by frames that are heard.
void FineWave::Way::Read(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                         int frames) {
  const float part = 1 / static_cast<float>(request.perFrame);
  WavePart fine[kMostWaveParts];
  for (int k = 0; k < count; ++k) {
    fine[k] = parts[k];
    fine[k].leftStep *= part;
    fine[k].rightStep *= part;
  }
  GenerateWave(request, fine, count, left, right, frames * request.perFrame);
  for (int k = 0; k < count; ++k) parts[k].phase = fine[k].phase;
}

// Back to the rate that is heard, in place.
void FineWave::Way::Join(float* left, float* right, int frames) {
  // From the finest stage down to the heard rate. Writing at i never overtakes reading at 2 * i,
  // so one row is enough.
  for (int s = mStages - 1; s >= 0; --s) {
    const int results = frames << s;
    for (int c = 0; c <= (right != nullptr); ++c) {
      float* const row = c ? right : left;
      QuickHalfBand filter = mFilters[c][s];
      for (int i = 0; i < results; ++i) {
        row[i] = static_cast<float>(filter.Join(row[2 * i], row[2 * i + 1]));
      }
      mFilters[c][s] = filter;
    }
  }
}

// What the filters would remember if they had run before.
void FineWave::Way::WarmUp(const WaveRequest& request, WavePart* parts, int count, bool stereo) {
  constexpr int kAtOnce = 8;
  static_assert(kWarmUp % kAtOnce == 0 && kAtOnce << kMostStages <= kRow);
  float step[kRow + 8], offset[kRow + 8], width[kRow + 8], left[kRow + 8], right[kRow + 8];
  WaveRequest before = request;
  before.perFrame = 1 << mStages;
  std::fill_n(step, kRow + 8, request.step[0] / static_cast<float>(before.perFrame));
  std::fill_n(offset, kRow + 8, mOffset.past[0][0]);
  std::fill_n(width, kRow + 8, mWidth.past[0][0]);
  before.step = step;
  if (request.offset) before.offset = offset;
  if (request.pulseWidth) before.pulseWidth = width;
  MovePhases(parts, count, -kWarmUp * double{request.step[0]});
  for (int i = 0; i < kWarmUp; i += kAtOnce) {
    Read(before, parts, count, left, stereo ? right : nullptr, kAtOnce);
    Join(left, stereo ? right : nullptr, kAtOnce);
  }
}

// Has to run before mStages changes: stages already in use keep their history, and added ones rest
// at the latest known value.
void FineWave::Way::RestControls(const WaveRequest& request) {
  const bool runs = mStages > 0;
  mOffset.Rest(mStages, runs ? mOffset.past[0][kPast - 1] : request.offset ? request.offset[0] : 0);
  mWidth.Rest(mStages, runs ? mWidth.past[0][kPast - 1] : request.pulseWidth ? request.pulseWidth[0] : 0.5f);
}

// A new wave waits where it begins.
void FineWave::Way::Begin(int stages, const WaveRequest& request, const WavePart* parts, int count,
                          bool stereo) {
  RestControls(request);
  mStages = stages;
  mStep = {};
  mEarly = static_cast<float>(Frames(0.25, stages));  // its steps come between those of the modulators
  const float still[8] = {};
  float left[8], right[8];
  WavePart same[kMostWaveParts];
  std::copy_n(parts, count, same);
  WaveRequest first = request;
  first.step = still;
  GenerateWave(first, same, count, left, stereo ? right : nullptr, 1);
  for (QuickHalfBand& filter : mFilters[0]) filter.Fill(left[0]);
  for (QuickHalfBand& filter : mFilters[1]) filter.Fill(stereo ? right[0] : left[0]);
}

void FineWave::Way::Become(int stages, const WaveRequest& request, WavePart* parts, int count, bool stereo) {
  RestControls(request);
  // Each stage sees half the step of the one before: going from one stage to three, the second
  // rests at a half and the third at a quarter.
  mStep.Rest(mStages, std::ldexp(request.step[0], -mStages), 0.5f);
  // More stages delay the sound more, so the phases move ahead by the difference and the wave
  // stays in place. This and the next line still need the old mStages.
  MovePhases(parts, count, (Ahead(stages) - Ahead(mStages)) * double{request.step[0]});
  mEarly += Late(stages) - Late(mStages);
  mStages = stages;
  if (stages > 0) WarmUp(request, parts, count, stereo);
}

void FineWave::Way::Play(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                         int frames) {
  if (mStages == 0 && mEarly == 0) return GenerateWave(request, parts, count, left, right, frames);
  // Works off the lead over the modulators by detuning slightly: 3 frames early in pieces of 64
  // loses 0.25 each time, so it is gone after twelve. A negative lead speeds the wave up.
  const float catchUp = std::clamp(mEarly / static_cast<float>(frames), -kCatchUp, kCatchUp);
  mEarly = std::fabs(catchUp) < kCatchUp ? 0 : mEarly - catchUp * static_cast<float>(frames);
  float step[kRow + 8], offset[kRow + 8], width[kRow + 8], sound[2][kRow + 8];
  WaveRequest coarse = request, fine = request;
  if (mStages == 0) {
    Rows().Copy(step, request.step, frames);
    Rows().Scale(step, 1 - catchUp, frames);
    fine.step = step;
    return GenerateWave(fine, parts, count, left, right, frames);
  }
  // A right channel that joins in begins with the left one's filter state, as both sounded the
  // same until now.
  if (right && !mStereo) std::copy_n(mFilters[0], kMostStages, mFilters[1]);
  mStereo = right != nullptr;

  fine.perFrame = 1 << mStages;
  // After all doublings a stretch must still fit into kRow: four stages take a sixteenth of it at
  // a time.
  const int atOnce = kRow >> mStages;
  for (int i = 0; i < frames; i += atOnce) {
    const int n = std::min(atOnce, frames - i);
    // Halved in each stage, since a fine frame covers half the time; the catching up is applied
    // just once.
    mStep.Spread(coarse.step, step, n, mStages, 0.5f * (1 - catchUp), 0.5f);
    fine.step = step;
    if (request.offset) {
      mOffset.Spread(coarse.offset, offset, n, mStages);
      fine.offset = offset;
    } else {
      // Without the modulator its history rests at neutral, so one that returns later spreads from
      // there and not from old values.
      mOffset.Rest(0, 0);
    }
    if (request.pulseWidth) {
      mWidth.Spread(coarse.pulseWidth, width, n, mStages);
      fine.pulseWidth = width;
    } else {
      mWidth.Rest(0, 0.5f);
    }
    Read(fine, parts, count, sound[0], right ? sound[1] : nullptr, n);
    Join(sound[0], right ? sound[1] : nullptr, n);
    std::copy_n(sound[0], n, left + i);
    if (right) std::copy_n(sound[1], n, right + i);
    for (int k = 0; k < count; ++k) parts[k].MoveGains(n);
    coarse.Advance(n);
  }
}

FineWave FineWave::RightSide() const {
  FineWave right = *this;
  right.mNow = mNow.RightSide();
  right.mBefore = mBefore.RightSide();
  return right;
}

void FineWave::Process(const WaveRequest& request, int stages, WavePart* parts, int count, float* left,
                       float* right, int frames, bool begins) {
  if (stages != mNow.Stages() && begins) {
    mNow.Begin(stages, request, parts, count, right);
  } else if (stages != mNow.Stages() && mFade == 0) {
    mBefore = mNow;
    mFade = kFadeFrames;
    mPhaseCount = count;
    for (int k = 0; k < count; ++k) mPhases[k] = parts[k].phase;
    mNow.Become(stages, request, parts, count, right);
  }
  if (mFade == 0) return mNow.Play(request, parts, count, left, right, frames);

  WavePart old[kMostWaveParts];
  std::copy_n(parts, count, old);
  // Parts added since the last piece have no old phase and start from the present one.
  for (int k = 0; k < std::min(count, mPhaseCount); ++k) old[k].phase = mPhases[k];
  Row before[2];
  // Plays on a copy of the parts made before mNow moves them; afterwards only the phases are kept.
  mBefore.Play(request, old, count, before[0], right ? before[1].v : nullptr, frames);
  mPhaseCount = count;
  for (int k = 0; k < count; ++k) mPhases[k] = old[k].phase;
  mNow.Play(request, parts, count, left, right, frames);
  for (int i = 0; i < frames && mFade > 0; ++i) {
    const float rest = Eased(static_cast<float>(--mFade) / kFadeFrames);
    left[i] += rest * (before[0][i] - left[i]);
    if (right) right[i] += rest * (before[1][i] - right[i]);
  }
}
