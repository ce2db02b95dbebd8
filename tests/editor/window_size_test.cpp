#include <gtest/gtest.h>

#include "blocks/window/corner.h"
#include "blocks/window/scale_menu.h"
#include "editor/open_window.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;

// On the screen of a small laptop.
class WindowSizeTest : public ::testing::Test {
 protected:
  WindowSizeTest() { open.Window().screen = {1366, 740}; }
  void ChooseScale(const std::string& text) {
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::ScaleMenuButton::kTag));
    open.Window().Advance(0.05);
    open.Choose(text);
    open.Window().Advance(0.05);
  }
  void BecomeAsLargeAs(int width, int height) {  // in pixels, as the desktop wants it
    open.Graphics().OnWindowResized(width, height);
    open.Window().Advance(0.05);
  }
  int PixelWidth() { return open.Graphics().Picture().Width(); }
  int PixelHeight() { return open.Graphics().Picture().Height(); }

  OpenVelmora open{{1740, 960, 0.75f, "resources"}};
};

TEST_F(WindowSizeTest, ADoubleClickOnTheCornerLeavesAllOfItOnTheScreen) {
  IControl& corner = *open.Graphics().GetControlWithTag(blocks::CustomCornerResizer::kTag);
  const float x = corner.GetRECT().R - 3, y = corner.GetRECT().B - 3;
  for (int i = 0; i < 2; ++i) open.Window().Click(x, y);
  EXPECT_EQ(open.Graphics().Width(), 1600);
  EXPECT_LE(PixelHeight(), 740);
  EXPECT_GT(PixelHeight(), 700);
}

TEST_F(WindowSizeTest, AScaleTriedWhileMaximizedCostsNoRoomLater) {
  ChooseScale("150%");
  const int width = PixelWidth(), height = PixelHeight();
  open.Window().isMaximized = true;
  BecomeAsLargeAs(1366, 740);
  ChooseScale("300%");
  BecomeAsLargeAs(1366, 740);  // it refuses any other size
  open.Window().isMaximized = false;
  BecomeAsLargeAs(width, height);

  ChooseScale("150%");
  EXPECT_EQ(PixelWidth(), width);
  EXPECT_EQ(PixelHeight(), height);
}

}  // namespace
}  // namespace editor
