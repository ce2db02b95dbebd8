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

TEST(ActionButton, RedrawsNothingUntilItHasSomethingElseToTell) {
  TestHost host;
  const char* label = "HIDE KEY";
  auto* button = new ActionButton(
      host, {10, 10, 90, 40}, [&] { return ButtonFace{.label = label}; }, [](const IMouseMod&) {});
  host.Open(button);
  host.Window().Advance(0.1);
  const int before = host.Window().framesShown;
  host.Window().Advance(0.1);
  EXPECT_EQ(host.Window().framesShown, before);
  label = "SHOW KEY";
  host.Window().Advance(0.1);
  EXPECT_EQ(host.Window().framesShown, before + 1);
}

}  // namespace
}  // namespace controls
