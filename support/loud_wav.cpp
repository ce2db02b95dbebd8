/*
 * Float frames wait on the disk while Add follows the peak, and Write copies a range of them out
 * in pieces, with one gain that is settled only after the last Add.
 */
#include "support/loud_wav.h"

#include <algorithm>
#include <cmath>
#include <vector>

bool LoudWav::Add(const float* samples, uint64_t frames) {
  for (uint64_t i = 0; i < 2 * frames; ++i) {
    const float size = std::fabs(samples[i]);
    if (size > mPeak && std::isfinite(size)) mPeak = size;
  }
  return mSound.Write(samples, frames * kFrameBytes);
}

bool LoudWav::Write(WavWriter& file, uint64_t from, uint64_t to, float peak) const {
  constexpr uint64_t kPiece = 65536;
  // A peak of 0.5 and a wanted 1.0 give a gain of 2. Silence has no peak to divide by.
  const float gain = mPeak > 0 ? peak / mPeak : 1;
  std::vector<float> samples(2 * kPiece);
  for (uint64_t at = from; at < to; at += kPiece) {
    const uint64_t n = std::min(kPiece, to - at);
    if (!mSound.ReadAt(at * kFrameBytes, samples.data(), n * kFrameBytes)) return false;
    if (!file.Write(samples.data(), n, gain)) return false;
  }
  return true;
}
