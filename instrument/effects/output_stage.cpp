#include "instrument/effects/output_stage.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "support/dsp/finite.h"

namespace {
constexpr double kChangeSeconds = 0.02;
}

void OutputStage::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  mVolume.Arrive();
  SetDCBlocker(mWanted.on, mWanted.hz);
  mNow = mWanted;
  mChange = 1;
}

void OutputStage::SetDCBlocker(bool on, double hz) {
  mWanted = {on, hz, std::exp(-2 * std::numbers::pi * std::max(hz, 0.0) / mSampleRate)};
  if (mSilent) mNow = mWanted;
}

// y = x - last x + keep * last y
inline double OutputStage::DCBlocker::Next(Memory& last, double in) const {
  if (!on) return in;
  last.out = in - last.in + keep * last.out;
  last.in = in;
  if (!std::isfinite(last.out) || (in == 0 && std::fabs(last.out) < 1e-12)) last = {};
  return last.out;
}

// Each frame waits for the one before it, so the channels run side by side.
void OutputStage::DCBlocker::Process(double* const* rows, int first, int frames) {
  if (!on) return;
  Memory left = memory[0], right = memory[1];
  for (int i = first; i < frames; ++i) {
    rows[0][i] = Next(left, rows[0][i]);
    rows[1][i] = Next(right, rows[1][i]);
  }
  memory[0] = left;
  memory[1] = right;
}

void OutputStage::BlockDC(double* const* rows, int frames) {
  if (mChange >= 1 && IsOutdated()) {
    mBefore = std::exchange(mNow, mWanted);
    for (int c = 0; c < 2; ++c)
      mNow.memory[c] = mBefore.on ? mBefore.memory[c] : DCBlocker::Memory{rows[c][0]};
    mChange = 0;
  }
  const double step = 1 / (kChangeSeconds * mSampleRate);
  int i = 0;
  for (; i < frames && mChange < 1; ++i) {
    mChange += step;
    const double part = 0.5 - 0.5 * std::cos(std::numbers::pi * std::min(mChange, 1.0));
    for (int c = 0; c < 2; ++c) {
      const double old = mBefore.Next(mBefore.memory[c], rows[c][i]);
      const double now = mNow.Next(mNow.memory[c], rows[c][i]);
      rows[c][i] = old + part * (now - old);
    }
  }
  mNow.Process(rows, i, frames);
}

void OutputStage::Process(double* left, double* right, int frames) {
  int i = 0;
  for (; i < frames && mVolume.Moving(); ++i) {
    const double volume = mVolume.Next();
    left[i] *= volume;
    right[i] *= volume;
  }
  for (const double volume = mVolume.Value(); volume != 1 && i < frames; ++i) {
    left[i] *= volume;
    right[i] *= volume;
  }
  double* const rows[2] = {left, right};
  const bool hears = frames > 0 && (left[frames - 1] != 0 || right[frames - 1] != 0);
  BlockDC(rows, frames);
  mSilent = !hears && mChange >= 1 && mNow.Rests();
}

double OutputStage::Guard(double* left, double* right, int frames) {
  double loudest = 0;
  for (double* row : {left, right}) {
    double peak = PeakOf(row, frames);
    if (!AllFinite(row, frames) || peak > kLimit) {
      ZeroNonFinite(row, frames);
      for (int i = 0; i < frames; ++i) row[i] = std::clamp(row[i], -kLimit, kLimit);
      peak = PeakOf(row, frames);
    }
    loudest = std::max(loudest, peak);
  }
  return loudest;
}
