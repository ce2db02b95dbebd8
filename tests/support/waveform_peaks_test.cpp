/*
 * Checks that the quick answers of WaveformPeaks agree with a plain look at the samples. Random
 * stretches are compared with min_element and max_element, cached envelopes by their addresses,
 * and the shape of an envelope with a ramp whose value tells the position. Build comes before the
 * questions, and the samples are handed in again with them.
 */
#include "support/waveform_peaks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "support/random.h"
#include "support/sample_buffer.h"

namespace {

std::vector<float> Noise(int count, uint64_t seed = 1) {
  Random random(seed);
  std::vector<float> samples(count);
  for (float& sample : samples) sample = static_cast<float>(random.Bipolar());
  return samples;
}

}  // namespace

TEST(WaveformPeaks, AnyStretchEqualsAPlainScan) {
  Random random(3);
  for (const int count : {0, 1, 63, 64, 65, 128, 1000, 64 * 33 + 5, 20000}) {
    const std::vector<float> samples = Noise(count);
    WaveformPeaks peaks;
    peaks.Build(samples);
    for (int i = 0; i < 500; ++i) {
      // From 20 before the start to 19 past the end, so that stretches also lie outside or run
      // backwards.
      const int first = random.Below(count + 40) - 20;
      const int end = random.Below(count + 40) - 20;
      float low, high;
      peaks.Range(samples, first, end, low, high);
      // An end before the start is raised to it, which makes the stretch empty; 0 is then expected
      // for both values.
      const int a = std::clamp(first, 0, count), b = std::clamp(end, a, count);
      const bool any = b > a;
      EXPECT_EQ(low, any ? *std::min_element(&samples[a], &samples[0] + b) : 0)
          << count << " " << a << " " << b;
      EXPECT_EQ(high, any ? *std::max_element(&samples[a], &samples[0] + b) : 0);
    }
  }
}

TEST(WaveformPeaks, AnotherVectorThanTheBuiltOneIsReadDirectly) {
  WaveformPeaks peaks;
  peaks.Build(Noise(1000));
  float low, high;
  // The NAN must neither become an extreme nor hide the others.
  peaks.Range({0.5f, -0.25f, NAN}, 0, 3, low, high);
  EXPECT_EQ(low, -0.25f);
  EXPECT_EQ(high, 0.5f);
}

TEST(WaveformPeaks, AnUnchangedViewComesFromTheCache) {
  const std::vector<float> samples = Noise(5000);
  WaveformPeaks peaks;
  peaks.Build(samples);
  const auto* first = &peaks.GetEnvelope(samples, 100, 0, 1, 0.5, false, 2);
  const auto* second = &peaks.GetEnvelope(samples, 100, 0.25, 1, 0.5, false, 2);
  // Other samples of the same length show whether anything is worked out again.
  const std::vector<float> silence(5000);
  EXPECT_EQ(&peaks.GetEnvelope(silence, 100, 0, 1, 0.5, false, 2), first);
  EXPECT_EQ(&peaks.GetEnvelope(silence, 100, 0.25, 1, 0.5, false, 2), second);
  EXPECT_LT(first->minima[0], -0.3f);
  EXPECT_EQ(&peaks.GetEnvelope(samples, 100, 0, 1, 0.01, false, 2), first);  // the older one makes place
  // Building again has to drop the cached views: the same request found noise above.
  peaks.Build(silence);
  EXPECT_EQ(peaks.GetEnvelope(silence, 100, 0.25, 1, 0.5, false, 2).minima[0], 0);
}

TEST(WaveformPeaks, TheEnvelopeFollowsWarpAndDirection) {
  std::vector<float> ramp(6400);
  for (int i = 0; i < 6400; ++i) ramp[i] = static_cast<float>(i) / 6400;
  const auto buffer = MakeSampleBuffer(ramp, {}, 48000);
  const auto column = [&](int i, double warp, bool reversed) {
    return buffer->peaks.GetEnvelope(buffer->left, 10, 0, 1, warp, reversed, 1).minima[i];
  };
  // Ten columns share 6400 samples, so column 3 begins at sample 1920, and 1920 / 6400 is 0.3.
  EXPECT_FLOAT_EQ(column(3, 0.5, false), 0.3f);
  // Backwards, column 6 covers the ramp from 0.4 down to 0.3.
  EXPECT_FLOAT_EQ(column(6, 0.5, true), 0.3f);
  EXPECT_NEAR(column(2, 0.2, false), 0.5f, 1e-3);  // the warp point lies at a fifth of the width
  EXPECT_NEAR(column(1, 0.2, false), 0.25f, 1e-3);
  EXPECT_TRUE(std::isfinite(column(9, NAN, false)));
}
