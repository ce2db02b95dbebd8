/*
 * Plays sine tones into an audio ring buffer and checks the picture columns, the peak frequency
 * and the output level made from them. The first test enables the ring itself and steps a maker by
 * hand, so its counts are exact. The second leaves the ring to a waterfall that is shown and
 * hidden, and so can only wait for columns to come.
 */
#include "instrument/media/waterfall.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numbers>
#include <thread>

namespace {

constexpr double kRate = 48000;

class WaterfallOfSound : public testing::Test {
 protected:
  // mFrame runs on from call to call, so that blocks join without a jump in phase, which would
  // blur the peak. A sine of level 0.5 peaks at 20 * log10(0.5), about -6 dB.
  void Play(int frames, double hertz, double level = 0.5) {
    std::vector<double> sound(frames);
    for (double& x : sound) x = level * std::sin(2 * std::numbers::pi * hertz * mFrame++ / kRate);
    double* channels[] = {sound.data(), sound.data()};
    mRing->Write(channels, 2, frames);
  }

  std::unique_ptr<SpectralAudioRingBuffer> mRing = std::make_unique<SpectralAudioRingBuffer>();
  int64_t mFrame = 0;
};

TEST_F(WaterfallOfSound, EachStepBringsItsColumnsAndTellsTheStrongestTone) {
  WaterfallMaker maker(*mRing);
  mRing->Enable();
  maker.Set({.columnsPerStep = 2, .rows = 256});
  WaterfallColumns columns;
  for (int i = 0; i < 60; ++i) {
    Play(800, 440);
    maker.Advance(columns);
  }
  // Advance adds to what the object holds: 60 steps of 2 columns are 120.
  EXPECT_EQ(columns.Count(), 120);
  EXPECT_NEAR(columns.peakHz, 440, 2);
  EXPECT_NEAR(columns.outputDb, -6, 0.2);
  const auto alpha = [&](int column, int row) { return columns.colours[size_t(column) * 256 + row] >> 24; };
  const auto brightest = [&](int column) {
    int best = 0;
    for (int row = 0; row < 256; ++row) best = alpha(column, row) > alpha(column, best) ? row : best;
    return best;
  };
  SpectralEngine axis;
  axis.SetSampleRate(kRate);
  // Rows count against y, so y = 0 is row 255.
  EXPECT_NEAR(brightest(119), 255 * (1 - axis.FrequencyToY(440)), 2);

  // Whoever comes late sees what is new, not what is long over.
  for (int i = 0; i < 100; ++i) Play(800, 440);
  columns = {};
  maker.Advance(columns);
  // A hundred blocks were missed, yet only two steps of 2 columns come.
  EXPECT_EQ(columns.Count(), 4);
}

TEST_F(WaterfallOfSound, GoesOnHoweverOftenItIsHiddenAndShown) {
  Waterfall waterfall(*mRing);
  waterfall.Set({.stepsPerSecond = 120, .columnsPerStep = 1, .rows = 64});
  for (int i = 0; i < 200; ++i) {
    waterfall.Show(true);
    // Two of three rounds hide it at once, the others after up to 1.98 ms, so that hiding meets
    // different moments of the work.
    if (i % 3 == 0) std::this_thread::sleep_for(std::chrono::microseconds(i * 10));
    waterfall.Show(false);
  }
  EXPECT_FALSE(mRing->IsEnabled()) << "hidden, it costs the sound nothing";
  waterfall.Show(true);
  int columns = 0;
  while (columns < 20) {
    Play(400, 1000);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    const WaterfallColumns taken = waterfall.Take();
    if (taken.Count()) {
      EXPECT_EQ(taken.rows, 64);
    }
    columns += taken.Count();
  }
}

}  // namespace
