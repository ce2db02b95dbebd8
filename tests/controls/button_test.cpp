/*
 * Buttons are opened in a simulated window and clicked or left alone while time advances by hand,
 * and the outcome is read from counters and pixels. A button asks its callbacks for its face and
 * for leave to be pressed, so the tests change a captured local and let time pass before they look
 * again.
 */
#include "controls/button.h"

#include <gtest/gtest.h>

#include "controls/test_window.h"

namespace controls {
namespace {

TEST(ActionButton, TakesNoPressWhileThereIsNothingToDo) {
  TestHost host;
  int presses = 0;
  bool canPress = false;
  auto* button = new ActionButton(
      host, {10, 10, 90, 40}, "DO", [&] { ++presses; }, [&] { return canPress; });
  host.Open(button);
  host.Window().Click(*button);
  EXPECT_EQ(presses, 0);
  canPress = true;
  host.Window().Advance(0.05);
  host.Window().Click(*button);
  host.Window().Click(*button);  // a quick second one counts too
  EXPECT_EQ(presses, 2);
}

TEST(ActionButton, ALongLabelGivesWayToItsShortOneBeforeItIsCut) {
  TestHost host;
  // The face callback copies both pointers, because it is called after this helper has returned
  // and its parameters are gone.
  const auto button = [&](float top, float width, const char* label, const char* shortLabel) {
    return new ActionButton(
        host, IRECT::Sized(10, top, width, 22),
        [=] {
          return ButtonFace{label, shortLabel};
        },
        [](const IMouseMod&) {});
  };
  host.Open(button(10, 40, "SHOW KEY", "SHOW"), button(50, 40, "SHOW", ""),
            button(90, 70, "SHOW KEY", "SHOW"), button(130, 70, "SHOW KEY", ""));
  host.Window().Advance(0.1);
  // Compares 70 by 22 pixels from x = 10. For the buttons 40 wide, that takes in 30 columns of
  // bare ground.
  const auto looksLike = [&](int top, int other) {
    for (int y = 0; y < 22; ++y)
      for (int x = 10; x < 80; ++x)
        if (host.Window().shown.At(x, top + y) != host.Window().shown.At(x, other + y)) return false;
    return true;
  };
  EXPECT_TRUE(looksLike(10, 50));
  EXPECT_TRUE(looksLike(90, 130));
  EXPECT_FALSE(looksLike(10, 90));
}

TEST(ActionButton, RedrawsNothingUntilItHasSomethingElseToTell) {
  TestHost host;
  const char* label = "HIDE KEY";
  auto* button = new ActionButton(
      host, {10, 10, 90, 40}, [&] { return ButtonFace{.label = label}; }, [](const IMouseMod&) {});
  host.Open(button);
  host.Window().Advance(0.1);
  // Counted after the first picture, so that opening the button is not taken for a redraw.
  const int before = host.Window().framesShown;
  host.Window().Advance(0.1);
  EXPECT_EQ(host.Window().framesShown, before);
  label = "SHOW KEY";
  host.Window().Advance(0.1);
  EXPECT_EQ(host.Window().framesShown, before + 1);
}

}  // namespace
}  // namespace controls
