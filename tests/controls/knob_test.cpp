/*
 * Pulls, double clicks and wheel turns are played on three knobs, and the values that reach the
 * host are compared with what the gesture is worth. The tests count on a start and default value
 * of 0.25: a pull of 240 adds 0.5 and gives 0.75, and with Shift a fifth of that, 0.1, gives 0.35.
 */
#include "controls/knob.h"

#include <gtest/gtest.h>

#include "controls/test_window.h"

namespace controls {
namespace {

struct KnobTest : ::testing::Test {
  KnobTest() {
    for (int i = 0; i < 3; ++i) {
      const float left = 10 + 110 * static_cast<float>(i);
      knobs[i] = new ModulatableKnob(host, IRECT::Sized(left, 300, 104, 104), i, "Knob", COLOR_RED);
    }
    host.Open(knobs[0], knobs[1], knobs[2]);
  }
  // The middle of a knob: 10 + 104 / 2 = 62 for the first, and 110 more for each next one.
  static float X(int knob) { return 62 + 110 * static_cast<float>(knob); }
  static constexpr float kY = 350;

  void Drag(float up, IMouseMod mod = {.L = true}) {
    host.Window().Press(X(0), kY, mod);
    host.Window().MoveTo(X(0), kY - up, mod);
    host.Window().Release(mod);
  }

  TestHost host;
  ModulatableKnob* knobs[3];
};

TEST_F(KnobTest, ADragCoversHalfTheRangeIn240Units) {
  Drag(240);
  EXPECT_NEAR(host.Value(0), 0.75, 0.002);
}

TEST_F(KnobTest, WithShiftItIsFiveTimesFiner) {
  Drag(240, {.L = true, .S = true});
  EXPECT_NEAR(host.Value(0), 0.35, 0.002);
}

TEST_F(KnobTest, ADoubleClickResetsAndDraggingOnResetsWhatIsCrossed) {
  for (int i = 0; i < 3; ++i) host.SendParameterValueFromUI(i, 0.9);
  host.Window().Click(X(0), kY);
  // The second press makes the double click. It stays down so that the move to knob 1, at x = 172,
  // resets that one too; knob 2, at 282, is not reached and keeps 0.9.
  host.Window().Press(X(0), kY);
  EXPECT_EQ(host.Value(0), 0.25);
  host.Window().MoveTo(X(1), kY);
  host.Window().Release();
  EXPECT_EQ(host.Value(1), 0.25);
  EXPECT_EQ(host.Value(2), 0.9);
}

TEST_F(KnobTest, WithAltAllBlocksFollow) {
  Drag(240, {.L = true, .A = true});
  for (int b = 0; b < 8; ++b) EXPECT_NEAR(host.Value(b * TestHost::kBlockParams), 0.75, 0.002);
  EXPECT_EQ(host.Value(1), 0.25);
}

TEST_F(KnobTest, TheWheelScrollsAndNeverTurns) {
  host.Window().Wheel(X(0), kY, 1);
  EXPECT_EQ(host.turned, 1);
  EXPECT_EQ(host.Value(0), 0.25);
}

}  // namespace
}  // namespace controls
