/*
 * Sends a quiet sine through ProcessFilters and compares the loudness that comes out with what
 * FilterSmallSignalResponse predicts for the same setup, cutoff and resonance. The tone is quiet
 * because the prediction is for small signals, where soft clipping hardly acts.
 */
#include "support/dsp/filter_response.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr float kRate = 48000;

// How loud a quiet tone leaves the running filter.
double Measure(const FilterSetup& setup, float cutoff, float resonance, double hertz) {
  // Three quarters of a second, of which the first half second lets the filter settle. The last
  // 12000 frames hold whole periods of each tone tested, 15 of them at 60 Hz.
  constexpr int kFrames = 36000, kSettled = 24000;
  std::vector<float> signal(kFrames), cutoffs(kFrames, cutoff), resonances(kFrames, resonance);
  for (size_t i = 0; i < signal.size(); ++i)
    signal[i] =
        static_cast<float>(1e-3 * std::sin(2 * std::numbers::pi * hertz * static_cast<double>(i) / kRate));
  FilterState state;
  const FilterChannel channel{signal.data(), cutoffs.data(), resonances.data(), &state};
  ProcessFilters(setup, &channel, 1, kFrames);
  double power = 0;
  for (int i = kSettled; i < kFrames; ++i) power += static_cast<double>(signal[i]) * signal[i];
  // A sine's mean square is half its squared amplitude, hence the 2.
  return std::sqrt(2 * power / (kFrames - kSettled)) / 1e-3;
}

TEST(FilterSmallSignalResponse, IsWhatTheRunningFilterDoes) {
  for (const auto style : {FilterStyle::kLadder, FilterStyle::kStateVariable, FilterStyle::kElliptic}) {
    for (const auto type : {FilterType::kLowPass, FilterType::kBandPass, FilterType::kHighPass}) {
      for (const int oversampling : {1, 4}) {
        const FilterSetup setup{type, style, kRate, oversampling};
        for (const float resonance : {0.f, 0.7f}) {
          const FilterSmallSignalResponse response(setup, 900, resonance);
          for (const double hertz : {60.0, 500.0, 900.0, 1300.0, 9000.0}) {
            const double real = Measure(setup, 900, resonance, hertz);
            // The fixed 1e-4 matters where the filter leaves almost nothing.
            EXPECT_NEAR(response.Magnitude(hertz), real, 0.01 * real + 1e-4)
                << static_cast<int>(style) << ' ' << static_cast<int>(type) << ' ' << oversampling << ' '
                << resonance << ' ' << hertz;
          }
        }
      }
    }
  }
}

}  // namespace
