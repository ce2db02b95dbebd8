/*
 * Follows the louder channel with an envelope and turns both channels down by the same gain, so
 * the stereo image stays in place. Apply sets gliding targets for threshold, slope and mix, and
 * Recalc turns the times into factors for each frame. Render works in slices that fit its buffers
 * on the stack.
 */
#include "instrument/effects/units/compressor.h"

#include <algorithm>
#include <cmath>

namespace {

using Row = FXParamRow;
enum Param { kThreshold, kRatio, kAttack, kRelease, kMix };
constexpr Row kRows[] = {
    Row::Number("Comp Thresh", 0, -60, 0, 0.1, "dB"),
    Row::Number("Comp Ratio", 1, 1, 20, 0.1, ":1"),
    Row::Number("Comp Attack", 10, 0.1, 100, 0.1, "ms"),
    Row::Number("Comp Release", 100, 1, 1000, 0.1, "ms"),
    Row::Percent("Comp Mix", 0),
};

constexpr double kPowersOfTwoPerDB = 0.16609640474436813;  // log2(10) / 20

}  // namespace

const std::span<const FXParamRow> FXCompressor::kParams = kRows;

// Until what it heard has fallen by 60 dB.
FXTail FXCompressor::Tail(const double* values, double /*tempo*/) {
  // The envelope falls by a factor of e in each release time, and e^-7 is about 0.0009: a release
  // of 100 ms is remembered for 0.7 s.
  return {.memory = 7 * 0.001 * values[kRelease]};
}

void FXCompressor::Clear() {
  Recalc();
  mThreshold.Arrive();
  mSlope.Arrive();
  mMix.Arrive();
  mEnvelope = 0;
}

void FXCompressor::Apply(int index, double value) {
  switch (index) {
    case kThreshold:
      mThreshold.To(value * kPowersOfTwoPerDB);
      break;
    case kRatio:
      mSlope.To(1 - 1 / std::max(value, 1.0));
      break;
    case kAttack:
      mAttackMs = value;
      break;
    case kRelease:
      mReleaseMs = value;
      break;
    case kMix:
      mMix.SetPercent(value);
      break;
  }
  Recalc();
}

void FXCompressor::Recalc() {
  const auto left = [&](double ms) { return std::exp(-1 / (std::max(ms, 0.01) * 0.001 * SampleRate())); };
  mAttack = left(mAttackMs);
  mRelease = left(mReleaseMs);
}

void FXCompressor::Render(double* left, double* right, int frames) {
  constexpr int kSlice = 64;
  double wetLeft[kSlice], wetRight[kSlice];
  for (int done = 0; done < frames; done += kSlice) {
    const int count = std::min(kSlice, frames - done);
    for (int i = 0; i < count; ++i) {
      const double l = left[done + i], r = right[done + i];
      const double peak = std::max(std::abs(l), std::abs(r));
      const double keep = peak > mEnvelope ? mAttack : mRelease;
      mEnvelope = keep * mEnvelope + (1 - keep) * peak;

      // Both glides step in every frame, even where no gain is lost, so they arrive on time.
      const double threshold = mThreshold.Next(), slope = mSlope.Next();
      double gain = 1;
      if (slope > 0) {
        // The small addend keeps the logarithm finite in silence. At -20 dB and 4:1 the threshold
        // is -3.32 and the slope 0.75; a peak of 1 lies 3.32 above, so the gain is 2^-2.49, or -15
        // dB.
        const double above = std::log2(mEnvelope + 1e-9) - threshold;
        if (above > 0) gain = std::exp2(-slope * above);
      }
      wetLeft[i] = gain * l;
      wetRight[i] = gain * r;
    }
    mMix.Apply(left + done, right + done, wetLeft, wetRight, count);
  }
}
