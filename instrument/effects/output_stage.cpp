/*
 * Process applies the volume, then runs a high-pass on each side. A new filter setting waits in
 * mWanted until BlockDC picks it up, runs old and new on the same input and fades between them. A
 * request that comes during a fade waits for its end. Guard keeps no state and limits whatever
 * rows it is given.
 */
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
  // Needs the new mSampleRate. It also leaves mWanted with empty memory, so the copy below forgets
  // the old sound.
  SetDCBlocker(mWanted.on, mWanted.hz);
  mNow = mWanted;
  mChange = 1;
}

void OutputStage::SetDCBlocker(bool on, double hz) {
  // At 44.1 kHz, 30 Hz gives a keep of about 0.9957. A frequency of 0 or less gives 1.
  mWanted = {on, hz, std::exp(-2 * std::numbers::pi * std::max(hz, 0.0) / mSampleRate)};
  if (mSilent) mNow = mWanted;
}

// y = x - last x + keep * last y
inline double OutputStage::DCBlocker::Next(Memory& last, double in) const {
  if (!on) return in;
  last.out = in - last.in + keep * last.out;
  last.in = in;
  // Ends a tail that would otherwise shrink on and on, and keeps one bad frame from spoiling all
  // later ones.
  if (!std::isfinite(last.out) || last.Fades()) last = {};
  return last.out;
}

// Each frame waits for the one before it. So both sides run side by side, and four frames are worked out at
// once from the last one.
void OutputStage::DCBlocker::Process(double* const* rows, int first, int frames) {
  if (!on) return;
  typedef double Pair __attribute__((vector_size(16)));  // left and right
  const double keep2 = keep * keep, keep3 = keep2 * keep, keep4 = keep2 * keep2;
  Pair in{memory[0].in, memory[1].in}, out{memory[0].out, memory[1].out};
  int i = first;
  for (; i + 4 <= frames; i += 4) {
    const auto read = [&](int k) { return Pair{rows[0][i + k], rows[1][i + k]}; };
    const Pair x0 = read(0), x1 = read(1), x2 = read(2), x3 = read(3);
    const Pair d0 = x0 - in, d1 = x1 - x0 + keep * d0, d2 = x2 - x1 + keep * d1, d3 = x3 - x2 + keep * d2;
    // d1 already contains keep * d0, so y1 needs just keep2 * out, and so on: no frame waits for
    // its neighbour.
    const Pair y0 = d0 + keep * out, y1 = d1 + keep2 * out, y2 = d2 + keep3 * out, y3 = d3 + keep4 * out;
    // 0 for finite numbers, NaN otherwise. Nothing has been written yet, so the loop below can
    // redo these four frames.
    const Pair finite = y3 - y3;
    if (!(finite[0] == 0 && finite[1] == 0)) break;  // frame by frame, to lose no more than those
    for (int c = 0; c < 2; ++c) {
      rows[c][i] = y0[c], rows[c][i + 1] = y1[c], rows[c][i + 2] = y2[c], rows[c][i + 3] = y3[c];
    }
    in = x3;
    out = y3;
  }
  Memory left{in[0], out[0]}, right{in[1], out[1]};
  for (; i < frames; ++i) {
    rows[0][i] = Next(left, rows[0][i]);
    rows[1][i] = Next(right, rows[1][i]);
  }
  memory[0] = left.Fades() ? Memory{} : left;
  memory[1] = right.Fades() ? Memory{} : right;
}

void OutputStage::BlockDC(double* const* rows, int frames) {
  if (mChange >= 1 && IsOutdated()) {
    mBefore = std::exchange(mNow, mWanted);
    // The new filter goes on from the old one's memory. If that was off, it takes the first frame
    // as its last input and so starts from 0, without a leap.
    for (int c = 0; c < 2; ++c)
      mNow.memory[c] = mBefore.on ? mBefore.memory[c] : DCBlocker::Memory{rows[c][0]};
    mChange = 0;
  }
  const double step = 1 / (kChangeSeconds * mSampleRate);
  int i = 0;
  for (; i < frames && mChange < 1; ++i) {
    // 882 frames at 44.1 kHz.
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
  // Must be read before BlockDC overwrites the rows.
  const bool hears = frames > 0 && (left[frames - 1] != 0 || right[frames - 1] != 0);
  BlockDC(rows, frames);
  mSilent = !hears && mChange >= 1 && mNow.Rests();
}

double OutputStage::Guard(double* left, double* right, int frames) {
  double loudest = 0;
  for (double* row : {left, right}) {
    double peak = PeakOf(row, frames);
    if (!AllFinite(row, frames) || peak > kLimit) {
      // Before the clamp, which would let NaN through.
      ZeroNonFinite(row, frames);
      for (int i = 0; i < frames; ++i) row[i] = std::clamp(row[i], -kLimit, kLimit);
      peak = PeakOf(row, frames);
    }
    loudest = std::max(loudest, peak);
  }
  return loudest;
}
