/*
 * Checks two calculations: what the panels leave of the window for the canvas, and where the
 * canvas puts its content. No window is opened, as plain structs are filled in and asked for
 * rectangles. A scroll position set by hand may lie out of bounds until Limit() is called.
 */
#include <gtest/gtest.h>

#include "blocks/canvas/canvas_view.h"
#include "editor/layout/window_places.h"

namespace editor {
namespace {

TEST(Window, PanelsLeaveTheCanvasItsPlace) {
  const auto canvas = [](WindowState window) { return window.Canvas(); };
  EXPECT_EQ(canvas({}), IRECT(0, 130, 1740, 1024));
  EXPECT_EQ(canvas({.width = 679}), IRECT(0, 130, 679, 998));
  EXPECT_EQ(canvas({.scale = 2, .top = TopPanel::kCompact}), IRECT(0, 29, 1740, 1024));
  EXPECT_EQ(canvas({.scale = 2, .top = TopPanel::kMinimal, .bottomCollapsed = true}),
            IRECT(0, 14, 1740, 1124));
  // The panels need more than 100, yet the canvas keeps a height of 1, from 130 to 131, and does
  // not turn inside out.
  EXPECT_EQ(canvas({.height = 100}), IRECT(0, 130, 1740, 131));
}

TEST(Canvas, NeighboursKeepTheirDistanceInPixelsWhileScrolling) {
  CanvasView view{.area = {0, 130, 1000, 700}, .scale = 0.85f, .contentWidth = 4340, .contentHeight = 2000};
  for (int step = 0; step < 200; ++step) {
    view.x = static_cast<float>(step) * 0.37f;
    const float left = view.ToWindow({20, 150, 40, 170}).L * view.scale;
    // The scroll offset lands on whole pixels although a step is 0.37 * 0.85 = 0.3145 of one, so
    // the gaps between boxes do not change.
    const float pixels = left - 20 * view.scale;
    EXPECT_NEAR(pixels, std::round(pixels), 1e-3);
  }
}

TEST(Canvas, AZoomedSectionFillsTheWidthAndScrollsToItsEnd) {
  CanvasView view{.area = {0, 130, 1102, 700}, .contentWidth = 4340, .contentHeight = 813};
  view.group = 1;
  view.groupBox = {20, 677, 540, 943};
  // The box is 520 by 266 and becomes 1040 by 532 at zoom 2, the size expected below.
  EXPECT_EQ(view.Zoom(), 2);
  const IRECT section = view.ToWindow(view.groupBox);
  EXPECT_EQ(section, IRECT(46, 141, 1086, 673));  // shorter than the canvas, so in its middle
  view.groupBox.B = 1677;
  view.groupY = 1e6f;
  view.Limit();
  EXPECT_EQ(view.ToWindow({0, 0, 1, 1666}).B, view.ZoomArea().B - 50) << "clear of the buttons in the corner";
}

}  // namespace
}  // namespace editor
