/*
 * Feeds computed sine waves to a SpectralEngine and compares the peak and the column of levels
 * with what the tone must give. Analyse makes one block, has it processed and leaves the results
 * in the fixture, where the tests read them. Settings made in a test hold for its later calls of
 * Analyse.
 */
#include "instrument/media/spectral_engine.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

class SpectralEngineTest : public testing::Test {
 protected:
  void Analyse(double hertz, double amplitude, double rate = 48000, double phase = 0.3) {
    // The length follows the current FFT size. The rate only shapes the samples; the engine has to
    // be told of it separately.
    std::vector<float> samples(engine.FFTSize());
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = static_cast<float>(amplitude * std::sin(phase + 2 * std::numbers::pi * hertz * i / rate));
    engine.Process(samples.data(), column.data(), static_cast<int>(column.size()), peakHz, peakDb);
  }

  SpectralEngine engine;
  std::vector<float> column = std::vector<float>(500);
  float peakHz = 0, peakDb = 0;
};

TEST_F(SpectralEngineTest, ReadsTonesToATenthOfAHertzAndOfADecibel) {
  // Steps of 1.73 percent put the tones at many different places between two bins, and the
  // changing phase varies where the wave begins.
  for (double hertz = 60; hertz < 20000; hertz *= 1.0173) {
    Analyse(hertz, 0.5, 48000, hertz);
    EXPECT_NEAR(peakHz, hertz, 0.1);
    // Half the full amplitude is 20 log10(0.5) = -6.02 decibels.
    EXPECT_NEAR(peakDb, -6.02, 0.1) << hertz;
  }
}

TEST_F(SpectralEngineTest, ShowsToneAndSilenceAtTheirHeight) {
  for (const auto window : {ESpectralWindow::BlackmanHarris, ESpectralWindow::Hann, ESpectralWindow::Flat}) {
    for (const float curve : {0.5f, 1.0f, 2.5f}) {
      engine.SetWindowAlgorithm(window);
      engine.SetLogCurve(curve);
      Analyse(1500, 1);  // in the middle of a bin
      // Heights from 0 to 1 are spread over rows 0 to 499, and adding 0.5 rounds to the nearest.
      const auto row = static_cast<size_t>(engine.FrequencyToY(1500) * 499 + 0.5f);
      EXPECT_NEAR(column[row], 1, 0.01);
      EXPECT_EQ(column[20], 0);
      EXPECT_NEAR(engine.YToFrequency(engine.FrequencyToY(1500)), 1500, 1);
    }
  }
  Analyse(1500, 0);
  EXPECT_EQ(column, std::vector<float>(500, 0));
  EXPECT_EQ(peakHz, 0);
  EXPECT_EQ(peakDb, -120);
}

TEST_F(SpectralEngineTest, KeepsSettingsInTheirRanges) {
  // Sizes go up to a power of two, 600 to 1024 for example, and stay between 512 and 8192.
  const int sizes[][2] = {{0, 512}, {600, 1024}, {4096, 4096}, {100000, 8192}};
  for (const auto& [wanted, size] : sizes) {
    engine.SetFFTSize(wanted);
    EXPECT_EQ(engine.FFTSize(), size);
  }
  engine.SetSampleRate(1000);
  // Half of 1000 would be 500, so this rate isn't taken as it is. At 32000 the top is half the
  // rate.
  EXPECT_FLOAT_EQ(engine.YToFrequency(1), 20000);
  engine.SetSampleRate(32000);
  EXPECT_FLOAT_EQ(engine.YToFrequency(1), 16000);
  Analyse(4000, 1, 32000);
  EXPECT_NEAR(peakHz, 4000, 0.1);
  engine.SetGatingThreshold(0);  // counts as -20
  // The amplitude is -10 decibels, halfway between the threshold of -20 and 0, hence a level of
  // 0.5. With the 8192 samples left from the loop, 125 Hz falls exactly on bin 32.
  Analyse(125, 0.316228, 32000);
  EXPECT_NEAR(column[static_cast<size_t>(engine.FrequencyToY(125) * 499 + 0.5f)], 0.5, 0.03);
}

TEST_F(SpectralEngineTest, PalettesGoFromTransparentToWhite) {
  for (int palette = 0; palette < 7; ++palette) {  // one too many, which is ignored
    engine.SetPalette(static_cast<ESpectralPalette>(palette));
    EXPECT_EQ(engine.GetColorRGBA(-1), 0u);
    EXPECT_EQ(engine.GetColorRGBA(NAN), 0u);
    EXPECT_EQ(engine.GetColorRGBA(2), 0xFFFFFFFFu);
    for (int i = 1; i < 256; ++i) {
      // The highest byte is the alpha, which must not fall while the level rises.
      const auto alpha = [&](int at) { return engine.GetColorRGBA(static_cast<float>(at) / 255) >> 24; };
      EXPECT_GE(alpha(i), alpha(i - 1));
    }
  }
  engine.SetPalette(ESpectralPalette::Solar);
  // A colour with four different bytes fixes their order, which transparent and white can't: from
  // the lowest they are 160, 20, 19 and 110.
  EXPECT_EQ(engine.GetColorRGBA(39 / 255.f), 110u << 24 | 19u << 16 | 20u << 8 | 160u);
}

}  // namespace
