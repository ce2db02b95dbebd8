#include "instrument/effects/output_stage.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "support/dsp/finite.h"

void OutputStage::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  mVolume.Arrive();
  SetDCBlocker(mBlocksDC, mHz);
  for (DCBlocker& blocker : mDCBlockers) blocker = {};
}

void OutputStage::SetDCBlocker(bool on, double hz) {
  mBlocksDC = on;
  mHz = hz;
  mKeep = std::exp(-2 * std::numbers::pi * std::max(hz, 0.0) / mSampleRate);
  if (!on) {
    for (DCBlocker& blocker : mDCBlockers) blocker = {};
  }
}

void OutputStage::DCBlocker::Process(double* row, double keep, int frames) {
  for (int i = 0; i < frames; ++i) {
    const double in = row[i];
    row[i] = lastOut = in - lastIn + keep * lastOut;
    lastIn = in;
  }
  if (!std::isfinite(lastOut) || (lastIn == 0 && std::fabs(lastOut) < 1e-12)) *this = {};
}

void OutputStage::Process(double* left, double* right, int frames) {
  int i = 0;
  for (; i < frames && mVolume.Moving(); ++i) {
    const double volume = mVolume.Next();
    left[i] *= volume;
    right[i] *= volume;
  }
  for (const double volume = mVolume.Value(); i < frames; ++i) {
    left[i] *= volume;
    right[i] *= volume;
  }
  if (!mBlocksDC) return;
  mDCBlockers[0].Process(left, mKeep, frames);
  mDCBlockers[1].Process(right, mKeep, frames);
}

void OutputStage::Guard(double* left, double* right, int frames) {
  for (double* row : {left, right}) {
    ZeroNonFinite(row, frames);
    for (int i = 0; i < frames; ++i) row[i] = std::clamp(row[i], -kLimit, kLimit);
  }
}
