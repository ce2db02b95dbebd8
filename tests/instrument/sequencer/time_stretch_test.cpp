/*
 * Plays synthetic tones, drums and noise through AudioTimeStretch and measures what comes out:
 * where hits fall, how smooth and how loud it is, and whether the pitch holds. Most tests go
 * through Stretch, which finds the attacks, hands them over with the source and reads one output
 * sample after another; the others call Read themselves to move the position, the rate or the
 * bounds. The last tests check FindAttacks alone. Places are in samples at 48000 a second, so a
 * place in the source divided by the rate gives its place in the output.
 */
#include "instrument/sequencer/time_stretch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "support/random.h"

namespace velmora_seq {
namespace {

constexpr double kRate = 48000;
constexpr double kPi = 3.14159265358979323846;
using Wave = std::vector<float>;

Wave Tone(double hertz, double seconds) {
  Wave wave(static_cast<size_t>(seconds * kRate));
  for (size_t i = 0; i < wave.size(); ++i)
    wave[i] = static_cast<float>(0.5 * std::sin(2 * kPi * hertz * static_cast<double>(i) / kRate));
  return wave;
}

// Bursts of noise every 125 ms, the first after 10 ms.
Wave Drums(double seconds) {
  Random random(1);
  Wave wave(static_cast<size_t>(seconds * kRate));
  for (size_t i = 480; i < wave.size(); ++i)
    wave[i] =
        static_cast<float>(0.9 * random.Bipolar() * std::exp(-static_cast<double>((i - 480) % 6000) / 400));
  return wave;
}

// Only points into the wave, which must outlive the source. The null second channel makes it mono.
ClipSource SourceOf(const Wave& wave) {
  return {wave.data(), nullptr, static_cast<int32_t>(wave.size()), kRate};
}

// Takes the source by value, so the attacks set here don't reach the caller's. The output ends one
// sample short of frames / rate, which keeps the last read inside the source: 96000 frames at rate
// 2 give 47999 samples.
Wave Stretch(ClipSource source, double rate) {
  const std::vector<int32_t> attacks = FindAttacks(source);
  source.attacks = attacks;
  AudioTimeStretch stretch;
  Wave out(static_cast<size_t>(source.frames / rate) - 1);
  float right;
  for (size_t i = 0; i < out.size(); ++i)
    stretch.Read(source, static_cast<double>(i), 1, 0, rate, out[i], right);
  return out;
}

// The sharpest bend of a wave, as a multiple of that of a tone.
double Roughness(const Wave& wave, double hertz) {
  double sharpest = 0;
  for (size_t i = 1; i + 1 < wave.size(); ++i)
    sharpest = std::max(sharpest, std::fabs(double{wave[i - 1]} - 2 * wave[i] + wave[i + 1]));
  // A sine of amplitude 0.5, as Tone makes it, bends by at most 2 sin²(pi * hertz / kRate), so an
  // unbroken tone gives about 1.
  return sharpest / (2 * std::pow(std::sin(kPi * hertz / kRate), 2));
}

// The root mean square of the samples; from + count must not go past the end of the wave, as
// nothing checks it.
double Level(const Wave& wave, size_t from, size_t count) {
  double sum = 0;
  for (size_t i = from; i < from + count; ++i) sum += double{wave[i]} * wave[i];
  return std::sqrt(sum / static_cast<double>(count));
}

TEST(TimeStretch, EachHitSoundsOnceAndInTime) {
  const Wave drums = Drums(2);
  for (const double rate : {0.25, 0.5, 0.8, 1.1, 1.5, 2.0}) {
    const Wave out = Stretch(SourceOf(drums), rate);
    std::vector<double> hits;  // where it gets loud after 15 ms without
    // Starts above 720 so that the first hit counts although little silence comes before it.
    int quiet = 10000;
    for (size_t i = 0; i < out.size(); ++i, ++quiet) {
      if (std::fabs(out[i]) < 0.45f) continue;
      if (quiet > 720) hits.push_back(static_cast<double>(i));
      quiet = 0;
    }
    ASSERT_EQ(hits.size(), 16u) << rate;
    // At rate 2 the second hit, at 6480 in the source, is due at 3240, give or take 2 ms.
    for (size_t n = 0; n < hits.size(); ++n)
      EXPECT_NEAR(hits[n], (480 + 6000 * static_cast<double>(n)) / rate, 96) << rate;
  }
}

TEST(TimeStretch, EachReversedHitEndsInTime) {
  const Wave drums = Drums(2);
  ClipSource source = SourceOf(drums);
  source.reverse = true;
  for (const double rate : {0.25, 0.5, 0.8, 1.1, 1.5, 2.0}) {
    const Wave out = Stretch(source, rate);
    // Hit 0 is left out: reversed, it ends so near the end of the output that at the faster rates
    // the second window below would run past it.
    for (int n = 1; n < 16; ++n) {
      // Reversed, a hit swells up to its attack and then breaks off, so it is loud just before
      // this place and quiet just after.
      const auto end = static_cast<size_t>((96000 - 480 - 6000 * n) / rate);
      EXPECT_GT(Level(out, end - 96, 96), 0.3) << "hit " << n << " at rate " << rate;
      EXPECT_LT(Level(out, end + 96, 480), 0.05) << "hit " << n << " at rate " << rate;
    }
  }
}

// A flam: the end of the grain before a hit must not reach into it.
TEST(TimeStretch, NothingOfAHitSoundsBeforeIt) {
  Wave drums = Drums(2);
  for (size_t i = 480; i < drums.size(); ++i)  // with silence between them
    if ((i - 480) % 6000 > 3000) drums[i] = 0;
  for (double rate = 0.25; rate <= 2; rate += 0.05) {
    const Wave out = Stretch(SourceOf(drums), rate);
    // Begins at 1 because the first hit comes too early for the window: at rate 2 it is at 240,
    // and hit - 400 would wrap around.
    for (int n = 1; n < 16; ++n) {
      const auto hit = static_cast<size_t>((480 + 6000 * n) / rate);
      const auto early = std::span(out).subspan(hit - 400, 400 - 40);
      EXPECT_EQ(*std::max_element(early.begin(), early.end()), 0) << "hit " << n << " at rate " << rate;
    }
  }
}

TEST(TimeStretch, TonesStaySmoothAndInTune) {
  for (const double hertz : {60.0, 440.0, 3200.0}) {
    const Wave tone = Tone(hertz, 1);
    for (const double rate : {0.25, 0.5, 0.9, 1.3, 2.0}) {
      const Wave out = Stretch(SourceOf(tone), rate);
      EXPECT_LT(Roughness(out, hertz), 1.5) << hertz << " Hz, rate " << rate;
      int rises = 0;
      // Counts the cycles. The output lasts 1 / rate seconds, so 440 Hz at rate 0.5 must give 880;
      // if the pitch followed the rate, there would still be 440.
      for (size_t i = 1; i < out.size(); ++i) rises += out[i - 1] < 0 && out[i] >= 0;
      EXPECT_NEAR(rises, hertz / rate, 2) << "rate " << rate;
    }
  }
}

TEST(TimeStretch, NoiseKeepsItsLevel) {
  Random random(2);
  Wave noise(48000);
  for (float& value : noise) value = static_cast<float>(0.5 * random.Bipolar());
  const Wave out = Stretch(SourceOf(noise), 0.5);
  // 0.289 is 0.5 / sqrt(3), the level of noise spread evenly between -0.5 and 0.5. Windows of 10
  // ms would show dips or swells where grains overlap.
  for (size_t i = 0; i + 480 < out.size(); i += 480) EXPECT_NEAR(Level(out, i, 480), 0.289, 0.04);
}

TEST(TimeStretch, TempoChangesAndLoopsDontClick) {
  const Wave tone = Tone(440, 4);
  const ClipSource source = SourceOf(tone);
  AudioTimeStretch stretch;
  Wave out;
  double beat = 0, right = 0;
  for (int i = 0; i < 96000; ++i) {
    // The integer division raises the tempo by 1 every 2000 samples. At the first change the
    // elapsed time falls from 2000 to about 1980 while the rate rises from 0.9 to 0.909, so their
    // product, the place in the source, stays at 1800.
    const double tempo = 100 + i / 2000;  // the clip's rate and the length of a beat follow it
    float l, r;
    stretch.Read(source, beat * kRate * 60 / tempo, 1, 0, static_cast<float>(0.9 * tempo / 100), l, r);
    out.push_back(l);
    right += std::fabs(r - l);
    beat += tempo / 60 / kRate;
  }
  EXPECT_LT(Roughness(out, 440), 1.05);
  EXPECT_EQ(right, 0);  // mono comes out on both sides

  out.clear();
  for (int i = 0; i < 48000; ++i) {
    float l, r;
    // Jumps back by 9134 samples at each turn of the loop, with the same stretch object reading
    // on.
    stretch.Read(source, 3210 + i % 9135, 1, 0, 0.8, l, r);
    out.push_back(l);
  }
  EXPECT_LT(Roughness(out, 440), 6);  // a hard cut gives up to 600
}

TEST(TimeStretch, AtItsOwnSpeedAClipIsUntouched) {
  const Wave drums = Drums(0.5);
  ClipSource source = SourceOf(drums);
  AudioTimeStretch stretch;
  for (const bool reverse : {false, true}) {
    source.reverse = reverse;
    for (int i = 0; i < 12000; ++i) {
      float l, r;
      stretch.Read(source, i, 1, 100, 1, l, r);
      // Compared exactly, without tolerance. The start of 100 counts from the end when reversed:
      // the first sample read is then 23899 of 24000.
      ASSERT_EQ(l, drums[reverse ? drums.size() - 101 - i : i + 100]) << i;
    }
  }
}

TEST(TimeStretch, ReadsNothingOutsideOfTheSample) {
  const Wave tone = Tone(440, 0.1);
  const ClipSource source = SourceOf(tone);
  AudioTimeStretch stretch;
  const double nan = std::nan("");
  struct Case {
    double elapsed, step, start, rate;
  };
  // The second case lies at 5000 of 4800 frames. The third would lie at 4.5, inside the sample,
  // but a negative elapsed time is silent all the same.
  for (const Case& c : {Case{10, 1, -100, 0.5},
                        {10000, 1, 0, 0.5},
                        {-1, 1, 5, 0.5},
                        {10, 1, 0, 0},
                        {10, 0, 0, 1},
                        {nan, 1, 0, 1},
                        {10, 1, nan, 1},
                        {10, 1, 0, nan}}) {
    // Set to 1 so that a Read that returns without writing its outputs fails.
    float l = 1, r = 1;
    stretch.Read(source, c.elapsed, c.step, c.start, c.rate, l, r);
    EXPECT_EQ(l, 0);
    EXPECT_EQ(r, 0);
  }
  float l = 1, r = 1;
  stretch.Read({}, 0, 1, 0, 0.5, l, r);
  EXPECT_EQ(l, 0);
  // Samples shorter than a grain, and odd rates.
  for (const int frames : {1, 2, 40, 900, 1500}) {
    ClipSource brief = source;
    brief.frames = frames;
    for (const double rate : {0.01, 0.37, 3.0, 100.0}) {
      for (const double sampleRate : {100.0, 48000.0, 1e9}) {
        brief.sampleRate = sampleRate;
        for (int i = 0; i < 4000; ++i) {
          stretch.Read(brief, i, 1.1, 0, rate, l, r);
          // Catches NaN as well, since no comparison with it holds.
          ASSERT_LE(std::fabs(l), 1) << frames << " frames, rate " << rate;
        }
      }
    }
  }
}

TEST(Attacks, AreFoundWhereSomethingStartsAfterQuiet) {
  const std::vector<int32_t> attacks = FindAttacks(SourceOf(Drums(1)));
  ASSERT_EQ(attacks.size(), 8u);
  for (size_t n = 0; n < attacks.size(); ++n)
    EXPECT_NEAR(attacks[n], 480 + 6000 * static_cast<double>(n), 24);
  // One attack is allowed, as the tone sets in at the very start.
  EXPECT_LE(FindAttacks(SourceOf(Tone(100, 1))).size(), 1u);
  EXPECT_TRUE(FindAttacks({}).empty());

  Wave mixed = Drums(1);  // a quiet hi-hat over a loud bass
  const Wave bass = Tone(55, 1);
  for (size_t i = 0; i < mixed.size(); ++i) mixed[i] = 0.2f * mixed[i] + bass[i];
  EXPECT_EQ(FindAttacks(SourceOf(mixed)).size(), 8u);
}

// A bass drum that was recorded from afar, and a beating bass, which has none.
TEST(Attacks, AreFoundWhereADrumRisesSlowly) {
  Wave drums(static_cast<size_t>(2 * kRate)), bass = Tone(55, 2);
  for (size_t i = 0; i < drums.size(); ++i) {
    // Restarts at 0 at 480 and every 24000 samples from there. Adding 23520 instead of subtracting
    // 480 keeps the unsigned value from wrapping in the first 10 ms, which stay silent.
    const double t = static_cast<double>((i + 23520) % 24000) / kRate;
    if (i >= 480)
      drums[i] =
          static_cast<float>(std::min(t / 0.004, 1.0) * std::exp(-t / 0.08) * std::sin(2 * kPi * 60 * t));
    // 55 and 58 Hz together swell and fade three times a second, and these swells must not pass
    // for attacks.
    bass[i] += 0.5f * static_cast<float>(std::sin(2 * kPi * 58 * static_cast<double>(i) / kRate));
  }
  const std::vector<int32_t> attacks = FindAttacks(SourceOf(drums));
  ASSERT_EQ(attacks.size(), 4u);
  // The drums take 4 ms to rise, so the tolerance is 3 ms here, against half a millisecond for the
  // sharp bursts above.
  for (size_t n = 0; n < attacks.size(); ++n)
    EXPECT_NEAR(attacks[n], 480 + 24000 * static_cast<double>(n), 144);
  EXPECT_LE(FindAttacks(SourceOf(bass)).size(), 1u);
}

}  // namespace
}  // namespace velmora_seq
