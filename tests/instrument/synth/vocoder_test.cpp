/*
 * Feeds synthetic modulators and carriers through the vocoder and judges the sound that comes out
 * by its spectrum or its peaks. Most tests go through one harness, which analyses a piece of the
 * modulator into levels and then lets the carrier play with those levels. Two tests call the
 * modulator or the kernels directly, to look at the levels themselves and to compare two processor
 * variants.
 */
#include "instrument/synth/voice/vocoder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "instrument/synth/spectrum.h"
#include "instrument/synth/voice/vocoder_kernels.h"
#include "support/dsp/cpu.h"
#include "support/random.h"

namespace {

constexpr double kRate = 48000;

// A carrier that hears a modulator, in pieces of changing length.
struct Vocoder {
  explicit Vocoder(int count, double rate = kRate) { bands.Set(count, rate); }

  // Calls both functions with a frame number that runs on across the pieces. Filters and levels
  // are members, so a second call continues from the state the first one left.
  template <class Modulator, class Carrier>
  std::vector<float> Play(int frames, Modulator modulate, Carrier carry) {
    std::vector<float> result;
    for (int first = 0, n; first < frames; first += n) {
      // Lengths run from 1 to 128 and start with 1, 12, 16, so state has to carry over borders at
      // uneven places.
      n = std::min(1 + first * 11 % 128, frames - first);
      Row signal, with;
      for (int i = 0; i < n; ++i) {
        with[i] = static_cast<float>(modulate(first + i));
        signal[i] = static_cast<float>(carry(first + i));
      }
      // The modulator has to go first: it fills the levels that the carrier reads for the same n
      // frames.
      modulator.Process(bands, settings, with, nullptr, n, *levels);
      carrier.Process(bands, 1, *levels, 0, signal, nullptr, n);
      result.insert(result.end(), signal.v, signal.v + n);
    }
    return result;
  }

  VocoderBands bands;
  VocoderSettings settings;
  std::unique_ptr<VocoderLevels> levels = std::make_unique<VocoderLevels>();
  VocoderModulator modulator;
  VocoderCarrier carrier;
};

double Tone(double hertz, int i) {
  return std::sin(2 * std::numbers::pi * hertz * i / kRate);
}

}  // namespace

TEST(Vocoder, BandsLieEvenlyFromLowToHigh) {
  VocoderBands bands;
  bands.Set(8, 44100);
  // Equal ratios rather than equal distances: the first band lies at 100 Hz, the last at 100 * 120
  // = 12000 Hz.
  for (int i = 0; i < 8; ++i) EXPECT_NEAR(bands.centers[i] / (100 * std::pow(120, i / 7.0)), 1, 1e-5);
  // Counts out of range are pulled to 4 or 110. With a rate of 20000 the top band comes down to
  // 9000 Hz, below half the rate.
  bands.Set(2, 44100);
  EXPECT_EQ(bands.count, 4);
  bands.Set(200, 20000);
  EXPECT_EQ(bands.count, 110);
  EXPECT_NEAR(bands.centers[109], 9000, 0.1);
}

TEST(Vocoder, TheCarrierTakesTheSpectrumOfTheModulator) {
  for (const int count : {4, 8, 27, 110}) {
    Vocoder vocoder(count);
    const double spoken = vocoder.bands.centers[count / 2], silent = spoken / 4;
    Random random(count);
    const auto signal = vocoder.Play(
        1 << 15, [&](int i) { return Tone(spoken, i); }, [&](int) { return random.Bipolar(); });
    // Only the second half is measured, after the filters have settled; its length has to be a
    // power of two for Spectrum.
    const Spectrum spectrum(std::vector(signal.end() - (1 << 14), signal.end()), kRate);
    // The carrier is noise, so a single tone would vary by chance; this adds up the power within
    // 3% of the center. The steps are 10 Hz at any height, so a center four times as high sums
    // about four times as many, worth some 6 dB of the 9 asked for.
    const auto loudness = [&](double center) {
      double sum = 0;
      for (double hertz = center * 0.97; hertz < center * 1.03; hertz += 10) {
        sum += std::pow(10, spectrum.Tone(hertz) / 10);
      }
      return 10 * std::log10(sum);
    };
    EXPECT_GT(loudness(spoken), loudness(silent) + 9) << count;
  }
}

TEST(Vocoder, ABandPassesItsMiddleAtFullLevel) {
  Vocoder vocoder(8);
  vocoder.settings.smooth = 0.5;
  const double center = vocoder.bands.centers[4];
  const auto signal = vocoder.Play(
      30000, [&](int i) { return Tone(center, i); }, [&](int i) { return 0.1 * Tone(center, i); });
  // The follower rides near the peaks of the modulator, and the sum is raised by 4.
  const double peak = *std::max_element(signal.end() - 1000, signal.end());
  // A level near 1, times the carrier's 0.1, times 4 gives about 0.4.
  EXPECT_GT(peak, 0.3);
  EXPECT_LT(peak, 0.6);
}

TEST(Vocoder, HissIsAddedAsItIs) {
  Vocoder vocoder(8);
  // The carrier is silent, so whatever sounds here can only be the part of the modulator that is
  // passed on directly.
  const auto hiss = [&](double hertz) {
    const auto signal = vocoder.Play(
        1 << 14, [&](int i) { return Tone(hertz, i); }, [](int) { return 0; });
    return Spectrum(signal, kRate).Tone(hertz);
  };
  // Spectrum stops at an amplitude of 1e-12, which is -240 dB, so true silence lies below this
  // limit.
  EXPECT_LT(hiss(9000), -200);
  vocoder.settings.sibilance = 0.25;
  EXPECT_GT(hiss(9000), -20);
  EXPECT_LT(hiss(200), hiss(9000) - 20);
}

TEST(Vocoder, OneSilentChannelHearsTheOther) {
  VocoderBands bands;
  bands.Set(12, kRate);
  Row tone, silence;
  for (int i = 0; i < kPieceFrames; ++i) tone[i] = static_cast<float>(Tone(900, i)), silence[i] = 0;
  const auto levels = std::make_unique<VocoderLevels>();
  // In turn the right channel is silent, the left one is silent, and the right one is missing.
  for (const auto& [left, right] :
       {std::pair<float*, float*>(tone, silence), {silence, tone}, {tone, nullptr}}) {
    VocoderModulator modulator;
    modulator.Process(bands, {}, left, right, kPieceFrames, *levels);
    EXPECT_FALSE(levels->stereo);
    EXPECT_GT(levels->levels[0][100][6], 0);
  }
}

TEST(Vocoder, ABadSampleIsForgotten) {
  Vocoder vocoder(8);
  const auto signal = vocoder.Play(
      20000, [](int i) { return i == 5000 ? NAN : Tone(500, i); },
      [](int i) { return i == 9000 ? INFINITY : Tone(500, i); });
  // The NaN at 5000 would stay in a recursive filter for good; 1000 frames later the sound must be
  // back. An infinite sample would pass the comparisons with 0.1, hence the separate check for
  // finite ones.
  EXPECT_GT(*std::max_element(signal.begin() + 6000, signal.begin() + 8000), 0.1);
  EXPECT_GT(*std::max_element(signal.begin() + 12000, signal.end()), 0.1);
  for (int i = 12000; i < 20000; ++i) ASSERT_TRUE(std::isfinite(signal[i]));
}

#if defined(__x86_64__)
TEST(Vocoder, SoundsTheSameOnEveryProcessor) {
  if (!HasAvx2()) GTEST_SKIP();
  VocoderBands bands;
  bands.Set(27, kRate);
  Random random(1);
  Row noise;
  for (int i = 0; i < kPieceFrames; ++i) noise[i] = static_cast<float>(random.Bipolar());
  const auto play = [&](const VocoderKernel& kernel) {
    const auto levels = std::make_unique<VocoderLevels>();
    VocoderFilters filters, carrier;
    std::vector<float> followed(kVocoderRow), smoothed(kVocoderRow);
    kernel.Analyse(bands, 1.1f, filters, {0.9f, 0.99f, 0.5f, followed.data(), smoothed.data()}, noise,
                   levels->levels[0], kPieceFrames);
    // The kernel plays in place: the carrier goes in and the result comes out in the same row.
    Row signal = noise;
    kernel.Play(bands, 0.9f, carrier, levels->levels[0], signal, kPieceFrames);
    return std::vector(signal.v, signal.v + kPieceFrames);
  };
  const auto a = play(kVocoderBaseline), b = play(kVocoderAvx2);
  for (int i = 0; i < kPieceFrames; ++i) ASSERT_NEAR(a[i], b[i], 1e-6);
}
#endif
