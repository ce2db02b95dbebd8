/*
 * Finds the lowest and highest sample of any stretch through a binary tree whose leaves each sum
 * up 64 samples. Build fills the tree, Query combines its nodes with single samples at the ragged
 * ends, and both Range and Compute rest on Query. GetEnvelope brings its arguments into range,
 * looks for an equal request among two cached envelopes and otherwise has Compute fill one. The
 * samples aren't kept, so each call must be given the same ones that Build saw.
 */
#include "support/waveform_peaks.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace {

constexpr int64_t kSamplesPerLeaf = 64;
constexpr float kInfinity = std::numeric_limits<float>::infinity();
// A minimum above the maximum marks a stretch without values. Any number replaces both, and
// including an empty peak in another changes nothing.
constexpr WaveformPeaks::Peak kEmpty{kInfinity, -kInfinity};

// A value that isn't a number changes nothing.
void Include(WaveformPeaks::Peak& peak, float low, float high) {
  if (low < peak.minimum) peak.minimum = low;
  if (high > peak.maximum) peak.maximum = high;
}
void Include(WaveformPeaks::Peak& peak, const WaveformPeaks::Peak& other) {
  Include(peak, other.minimum, other.maximum);
}

double FiniteOr(double fallback, double value) {
  return std::isfinite(value) ? value : fallback;
}

double Warp(double position, double warp) {
  // Two straight pieces that meet at 0.5: with a warp of 0.25, position 0.25 gives 0.5 and 0.625
  // gives 0.75. The warp must lie strictly between 0 and 1, or a division by zero is possible;
  // GetEnvelope limits it.
  return position < warp ? position * 0.5 / warp : 0.5 + (position - warp) * 0.5 / (1 - warp);
}

}  // namespace

void WaveformPeaks::Build(const std::vector<float>& samples) {
  // Requests have a width of at least 1, so an entry with width 0 never matches.
  for (Envelope& entry : mCache) entry.width = 0;
  mSampleCount = static_cast<int64_t>(samples.size());
  const int64_t leaves = (mSampleCount + kSamplesPerLeaf - 1) / kSamplesPerLeaf;
  // Rounded up to a power of two, so that all leaves lie on one level: 300 samples need 5 leaves
  // and get 8, in a tree of 16 entries. The spare ones stay empty.
  mLeafCount = static_cast<int64_t>(std::bit_ceil(static_cast<uint64_t>(std::max<int64_t>(leaves, 1))));
  mTree.assign(2 * mLeafCount, kEmpty);
  for (int64_t leaf = 0; leaf < leaves; ++leaf) {
    Peak peak = kEmpty;
    const int64_t end = std::min((leaf + 1) * kSamplesPerLeaf, mSampleCount);
    for (int64_t i = leaf * kSamplesPerLeaf; i < end; ++i) Include(peak, samples[i], samples[i]);
    mTree[mLeafCount + leaf] = peak;
  }
  // Runs downwards because children have higher indices than their parent and must be complete
  // first.
  for (int64_t k = mLeafCount - 1; k > 0; --k) {
    mTree[k] = mTree[2 * k];
    Include(mTree[k], mTree[2 * k + 1]);
  }
}

WaveformPeaks::Peak WaveformPeaks::Query(const std::vector<float>& samples, int64_t first,
                                         int64_t end) const {
  Peak peak = kEmpty;
  // Without a tree, or with one for another number of samples, every sample is looked at: slower,
  // but right.
  if (mTree.empty() || mSampleCount != static_cast<int64_t>(samples.size())) {
    for (; first < end; ++first) Include(peak, samples[first], samples[first]);
    return peak;
  }
  for (; first < end && first % kSamplesPerLeaf; ++first) Include(peak, samples[first], samples[first]);
  while (end > first && end % kSamplesPerLeaf) {
    --end;
    Include(peak, samples[end], samples[end]);
  }
  int64_t left = mLeafCount + first / kSamplesPerLeaf;
  int64_t right = mLeafCount + end / kSamplesPerLeaf;
  // Climbs from the leaves, taking a node only where its parent would reach beyond the stretch.
  // For samples 100 to 299 of 300, the loops above read 100 to 127 and 256 to 299; left is then 10
  // and right 12, and one level up node 5 covers the remaining 128 to 255.
  for (; left < right; left /= 2, right /= 2) {
    if (left % 2) Include(peak, mTree[left++]);
    if (right % 2) Include(peak, mTree[--right]);
  }
  return peak;
}

void WaveformPeaks::Range(const std::vector<float>& samples, int first, int end, float& minimum,
                          float& maximum) const {
  const auto count = static_cast<int64_t>(samples.size());
  const int64_t a = std::clamp<int64_t>(first, 0, count);
  const Peak peak = Query(samples, a, std::clamp<int64_t>(end, a, count));
  const bool any = peak.maximum >= peak.minimum;
  minimum = any ? peak.minimum : 0;
  maximum = any ? peak.maximum : 0;
}

const WaveformPeaks::Envelope& WaveformPeaks::GetEnvelope(const std::vector<float>& samples, int width,
                                                          double start, double end, double warp,
                                                          bool reversed, int subSteps) const {
  width = std::max(width, 1);
  subSteps = std::max(subSteps, 1);
  // Replaced before the search, since NaN equals nothing, not even itself, and such a request
  // would never be found again.
  start = FiniteOr(0, start);
  end = FiniteOr(1, end);
  warp = std::clamp(FiniteOr(0.5, warp), 0.05, 0.95);
  for (const Envelope& entry : mCache) {
    if (entry.width == width && entry.subSteps == subSteps && entry.start == start && entry.end == end &&
        entry.warp == warp && entry.reversed == reversed) {
      return entry;
    }
  }
  Envelope& entry = mCache[mNextEntry++ & 1];
  entry.width = width;
  entry.subSteps = subSteps;
  entry.start = start;
  entry.end = end;
  entry.warp = warp;
  entry.reversed = reversed;
  Compute(samples, entry);
  return entry;
}

void WaveformPeaks::Compute(const std::vector<float>& samples, Envelope& envelope) const {
  const int width = envelope.width;
  const int subSteps = envelope.subSteps;
  const auto count = static_cast<int64_t>(samples.size());
  const double step = (envelope.end - envelope.start) / (static_cast<double>(width) * subSteps);
  const auto sampleAt = [&](double subStep) {
    const double position = std::clamp(subStep * step + envelope.start, 0.0, 1.0);
    return static_cast<int64_t>(Warp(position, envelope.warp) * static_cast<double>(count));
  };
  envelope.minima.resize(width);
  envelope.maxima.resize(width);
  for (int column = 0; column < width; ++column) {
    double low = 0, high = 0;
    for (int j = 0; j < subSteps; ++j) {
      const double subStep = static_cast<double>(subSteps) * column + j;
      const int64_t begin = sampleAt(subStep);
      const int64_t a = std::clamp<int64_t>(begin, 0, count);
      // When zoomed in, neighbouring sub-steps can fall on the same sample; taking at least one
      // keeps the column from being empty. At the very end of the samples the stretch is still
      // empty and adds 0 to the mean.
      const int64_t b = std::clamp<int64_t>(std::max(sampleAt(subStep + 1), begin + 1), a, count);
      const Peak peak = Query(samples, a, b);
      if (peak.maximum < peak.minimum) continue;
      low += peak.minimum;
      high += peak.maximum;
    }
    const int place = envelope.reversed ? width - 1 - column : column;
    envelope.minima[place] = static_cast<float>(low / subSteps);
    envelope.maxima[place] = static_cast<float>(high / subSteps);
  }
}
