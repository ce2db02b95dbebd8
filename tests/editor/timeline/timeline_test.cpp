/*
 * Checks the arithmetic of the timeline without a window: how an axis maps beats to pixels and
 * limits zoom and scrolling, and how a grid chooses its step and snaps with swing.
 */
#include <gtest/gtest.h>

#include <vector>

#include "editor/timeline/beat_grid.h"
#include "editor/timeline/time_axis.h"

namespace editor {
namespace {

TEST(TimeAxis, ZoomsAboutAPointWithinItsEnds) {
  TimeAxis axis(16);
  axis.Place(100, 900);
  EXPECT_FLOAT_EQ(axis.XOf(0), 100);
  EXPECT_FLOAT_EQ(axis.XOf(16), 900);

  // Beat 8 lies at 500 before the zoom and has to stay there. The third argument in the next zoom
  // names the beat to put at the point instead.
  axis.ZoomTo(4, 500);
  EXPECT_FLOAT_EQ(axis.XOf(8), 500);
  axis.ZoomTo(8, 100, 8);
  EXPECT_FLOAT_EQ(axis.XOf(8), 100);
  axis.ZoomTo(200, 900);
  EXPECT_EQ(axis.Zoom(), 128);
  axis.ZoomTo(0.5, 900);
  EXPECT_EQ(axis.Zoom(), 1);
  EXPECT_EQ(axis.Start(), 0);
}

TEST(TimeAxis, ShowsAMarginBehindItsEnd) {
  TimeAxis axis(16);
  axis.Place(0, 800);
  axis.ScrollTo(5);
  EXPECT_EQ(axis.Start(), 0);
  axis.SetMargin(100);
  axis.ZoomTo(2, 800);
  // At zoom 2, 8 beats fill 800 pixels, so the margin is worth one beat and the last start is 16 +
  // 1 - 8 = 9.
  axis.ScrollTo(50);
  EXPECT_EQ(axis.Start(), 9);
  // Now 2 beats fill the width and the margin is worth 0.25, which gives 4 + 0.25 - 2.
  axis.SetLength(4);  // the margin is shorter now
  EXPECT_EQ(axis.Start(), 2.25);
}

// Somebody who sees all of it doesn't look for more.
TEST(TimeAxis, HidesNoBeginningForItsMargin) {
  TimeAxis axis(288);
  axis.Place(0, 1500);
  axis.SetMargin(92);
  axis.ZoomTo(3, 1100);
  axis.ScrollTo(500);
  // The loop stops short of 1, so the full view is asked for separately below.
  for (double zoom = 3; zoom > 1; zoom /= 1.1) axis.ZoomTo(zoom, 750);
  axis.ZoomTo(1, 750);
  EXPECT_EQ(axis.Start(), 0);
  axis.ScrollBy(50);
  EXPECT_EQ(axis.Start(), 0);
}

TEST(BeatGrid, DividesBarsAsTheirMeterDoes) {
  struct Case {
    int num, den;
    std::vector<double> steps;  // of all zooms
  };
  for (const Case& c : {Case{4, 4, {4, 2, 1, 0.5, 0.25, 0.125}}, Case{3, 4, {3, 1, 0.5, 0.25, 0.125}},
                        Case{5, 4, {5, 1, 0.5, 0.25, 0.125}}, Case{6, 8, {3, 1.5, 0.5, 0.25, 0.125}},
                        Case{7, 8, {3.5, 0.5, 0.25, 0.125}}, Case{9, 8, {4.5, 1.5, 0.5, 0.25, 0.125}}}) {
    std::vector<double> steps;
    // Shrinking by 2 percent at a time visits each step size from coarse to fine, and only changes
    // are noted.
    for (double shown = 512; shown > 0.1; shown *= 0.98) {
      const BeatGrid grid(shown, c.num, 4.0 / c.den, 512);
      EXPECT_TRUE(grid.step == grid.lines || grid.step == grid.bar);
      EXPECT_TRUE(grid.step == 0.125 || shown / grid.step > 8 || grid.step == grid.bar) << shown;
      if (steps.empty() || steps.back() != grid.step) steps.push_back(grid.step);
    }
    EXPECT_EQ(steps, c.steps) << c.num << "/" << c.den;
  }
  EXPECT_EQ(BeatGrid(512, 4, 1, 512).lines, 32) << "lines may skip bars";
  EXPECT_EQ(BeatGrid(16, 4, 1, 0.5).step, 0.5);
}

TEST(BeatGrid, SwingPullsOffBeatsBack) {
  // Full swing moves the line at 0.25 to 0.4. That is why 0.39 snaps down to 0 further below.
  EXPECT_DOUBLE_EQ(SnapWithSwing(0.3, 0.25, 1), 0.4);
  EXPECT_DOUBLE_EQ(SnapWithSwing(0.3, 0.25, 0), 0.25);
  EXPECT_DOUBLE_EQ(SnapWithSwing(1.46, 0.25, 1), 1.5);
  EXPECT_DOUBLE_EQ(SnapWithSwing(2.9, 2, 1), 2);
  EXPECT_DOUBLE_EQ(SnapDownWithSwing(0.39, 0.25, 1), 0);
  EXPECT_DOUBLE_EQ(SnapDownWithSwing(0.49, 0.25, 1), 0.4);
  EXPECT_DOUBLE_EQ(SnapDownWithSwing(0.49, 0.25, 0), 0.25);
}

}  // namespace
}  // namespace editor
