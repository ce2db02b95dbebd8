/*
 * Drives the effect's window with pseudo-random presses, clicks, wheel turns, keys and moves, and
 * sends a buffer of sound through the effect after each step. The whole run is done twice, the
 * second time after TakeBoardAway. The last frame of each buffer must be finite, and no edit may
 * be left open once the window is closed. The seed is fixed, so a failing step number points to
 * the same hand movement in the next run.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "tests/open_effect/open_effect.h"

namespace velmora_fx {
namespace {

using namespace iplug::igraphics;

// Somebody who can't read plays with all that there is, while the track goes on.
TEST(RandomHands, FindNothingThatBreaksTheWindowOrTheSound) {
  constexpr int kFrames = 64, kSteps = 1500;
  uint32_t random = 11;
  const auto next = [&random](int below) {
    // Unsigned overflow wraps, which the generator needs. Its low bits repeat soonest, so eight
    // are dropped before the remainder is taken; below has to be above zero.
    random = random * 1664525u + 1013904223u;
    return static_cast<int>((random >> 8) % static_cast<uint32_t>(below));
  };
  for (const bool showsColumns : {false, true}) {
    OpenEffect effect;
    if (showsColumns) effect.TakeBoardAway();
    effect.plugin.OnReset();
    HeadlessWindow& window = effect.Window();
    const auto somewhere = [&] {
      return std::pair(static_cast<float>(next(effect.Graphics().Width())),
                       static_cast<float>(next(effect.Graphics().Height())));
    };
    std::vector<double> left(kFrames), right(kFrames);
    double* rows[] = {left.data(), right.data()};
    bool held = false;
    for (int step = 0; step < kSteps; ++step) {
      const auto [x, y] = somewhere();
      switch (next(8)) {
        case 0:
        case 1:
          if (held) break;
          window.Press(x, y, {.L = true, .S = next(9) == 0, .A = next(9) == 0});
          held = true;
          break;
        case 2:
          window.Wheel(x, y, next(2) ? 1.f : -1.f, {.S = next(3) == 0});
          break;
        case 3:
          window.Key(next(2) ? iplug::kVK_ESCAPE : iplug::kVK_RETURN);
          break;
        case 4:
          if (!held) window.Click(x, y, {.L = next(4) != 0, .R = next(4) == 0});
          break;
        default:
          window.MoveTo(x, y);
          if (held && next(2)) {
            window.Release();
            held = false;
          }
      }
      if (step % 4 == 0) effect.Run(0.02);
      // The sound is written anew each time, since ProcessBlock gets the same rows as input and
      // output.
      for (int i = 0; i < kFrames; ++i)
        left[static_cast<size_t>(i)] = right[static_cast<size_t>(i)] = 0.2 * std::sin(0.1 * i);
      effect.plugin.ProcessBlock(rows, rows, kFrames);
      ASSERT_TRUE(std::isfinite(left.back()) && std::isfinite(right.back())) << step;
    }
    if (held) window.Release();
    effect.Graphics().OnFocusLost();
    effect.plugin.CloseWindow();
    EXPECT_EQ(effect.openEdits, 0);
    effect.Open();
  }
}

}  // namespace
}  // namespace velmora_fx
