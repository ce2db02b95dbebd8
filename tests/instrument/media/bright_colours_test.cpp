/*
 * Checks that film colours coded for bright displays, HLG and PQ, turn into ordinary 8-bit screen
 * colours. NumbersFor codes a known light, Shown sends it through Convert as one 16-bit pixel, and
 * the test compares the result with the grey or red it began as.
 */
#include "instrument/media/films/bright_colours.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace {

using Rgb = std::array<double, 3>;

// What a film holds for this light, of which 1 is a page's white. Written from the standards' formulas, the
// other way round than the code.
Rgb NumbersFor(Brightness brightness, const Rgb& light) {
  // White is taken as 203 nits, here as a share of 1000. The PQ branch uses 0.0203, the share of
  // 10000.
  const double luminance = 0.203 * (0.2627 * light[0] + 0.678 * light[1] + 0.0593 * light[2]);
  Rgb numbers;
  for (int c = 0; c < 3; ++c) {
    if (brightness == Brightness::kPq) {
      const double power = std::pow(0.0203 * light[c], 0.1593017578125);
      numbers[c] = std::pow((0.8359375 + 18.8515625 * power) / (1 + 18.6875 * power), 78.84375);
    } else {
      // The exponent is negative, so black needs its own case: zero times infinity would be no
      // number.
      const double scene = luminance > 0 ? 0.203 * light[c] * std::pow(luminance, 1 / 1.2 - 1) : 0;
      numbers[c] = scene <= 1 / 12. ? std::sqrt(3 * scene)
                                    : 0.17883277 * std::log(12 * scene - 0.28466892) + 0.55991073;
    }
  }
  return numbers;
}

std::array<uint8_t, 4> Shown(const BrightColours& colours, const Rgb& numbers) {
  uint16_t source[3];
  for (int c = 0; c < 3; ++c) source[c] = static_cast<uint16_t>(std::lround(65535 * numbers[c]));
  std::array<uint8_t, 4> target;
  colours.Convert({source, source + 1, source + 2}, 1, target.data());
  return target;
}

TEST(BrightColours, FilmsForBrightDisplaysLookLikeThoseForScreens) {
  for (const Brightness brightness : {Brightness::kHlg, Brightness::kPq}) {
    SCOPED_TRACE(static_cast<int>(brightness));
    const BrightColours colours(brightness, true);
    int last = 0;
    // Stops at 230 because the brightest greys are pressed together to leave room above white.
    for (int grey = 0; grey <= 230; ++grey) {
      const double light = std::pow(grey / 255.0, 2.4);
      const auto shown = Shown(colours, NumbersFor(brightness, {light, light, light}));
      for (int c = 0; c < 3; ++c) EXPECT_NEAR(shown[c], grey, 5);
      EXPECT_GE(shown[1], last);  // no steps back
      last = shown[1];
    }
    const int white = Shown(colours, NumbersFor(brightness, {1, 1, 1}))[1];
    EXPECT_GT(white, 240);
    // These are the highest numbers themselves, not a light passed through NumbersFor.
    EXPECT_GT(Shown(colours, {1, 1, 1})[1], white) << "what is brighter can be seen";
    EXPECT_EQ(Shown(colours, {1, 1, 1})[3], 255);
    // The screen's red, in the wide colours.
    const auto red = Shown(colours, NumbersFor(brightness, {0.6274, 0.0691, 0.0164}));
    EXPECT_GT(red[0], 225);
    EXPECT_LT(red[1], 40);
    EXPECT_LT(red[2], 40);
  }
}

}  // namespace
