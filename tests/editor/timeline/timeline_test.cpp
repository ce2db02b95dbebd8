#include <gtest/gtest.h>

#include "editor/timeline/beat_grid.h"
#include "editor/timeline/time_axis.h"

namespace editor {
namespace {

TEST(TimeAxis, ZoomsAboutAPointWithinItsEnds) {
  TimeAxis axis(16);
  axis.Place(100, 900);
  EXPECT_FLOAT_EQ(axis.XOf(0), 100);
  EXPECT_FLOAT_EQ(axis.XOf(16), 900);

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
  axis.ScrollTo(5);
  EXPECT_EQ(axis.Start(), 2);
  axis.SetLength(4);  // the margin is shorter now
  EXPECT_EQ(axis.Start(), 0.5);
}

TEST(BeatGrid, HasAboutSixteenStepsInView) {
  struct Case {
    double shown, bar, step, lines;
  };
  for (const Case& c : {Case{16, 4, 1, 1}, Case{1, 4, 0.125, 0.125}, Case{512, 4, 4, 32}, Case{16, 3, 1, 1},
                        Case{100, 7, 7, 7}}) {
    const BeatGrid grid(c.shown, c.bar, 512);
    EXPECT_EQ(grid.step, c.step) << c.shown;
    EXPECT_EQ(grid.lines, c.lines) << c.shown;
  }
  EXPECT_EQ(BeatGrid(16, 4, 0.5).step, 0.5);
}

TEST(BeatGrid, SwingPullsOffBeatsBack) {
  EXPECT_DOUBLE_EQ(SnapWithSwing(0.3, 0.25, 1), 0.4);
  EXPECT_DOUBLE_EQ(SnapWithSwing(0.3, 0.25, 0), 0.25);
  EXPECT_DOUBLE_EQ(SnapWithSwing(1.46, 0.25, 1), 1.5);
  EXPECT_DOUBLE_EQ(SnapWithSwing(2.9, 2, 1), 2);
}

}  // namespace
}  // namespace editor
