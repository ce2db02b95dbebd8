/*
 * Tests the arithmetic of a scroll view without a window, by feeding it input and a made-up clock.
 * Wheel, thumb, reveal and carry set a target, and Advance moves the position towards it, so the
 * tests read the target at once or let time run before they read the position. With an area of 400
 * by 300 the content can scroll by 600 both ways.
 */
#include "framework/graphics/scroll_view.h"

#include <gtest/gtest.h>

namespace iplug::igraphics {
namespace {

// 400 by 300 of a content of 1000 by 900, in the middle of a window.
struct ScrollViewTest : ::testing::Test {
  ScrollViewTest() { view.SetArea({100, 50, 500, 350}, 1000, 900); }
  void Run(double seconds, double frame = 1.0 / 60) {
    // Steps the shared clock frame by frame. The tiny margin keeps rounding from adding one frame
    // too many.
    for (double end = now + seconds; now < end - 1e-9;) view.Advance(now += frame);
  }
  ScrollView view;
  double now = 10;
};

TEST_F(ScrollViewTest, TheWheelGoesDownAndSidewaysAndNoFurtherThanThereIsSomething) {
  EXPECT_TRUE(view.Wheel({}, -1));
  Run(1);
  EXPECT_EQ(view.Y(), ScrollView::kNotch);
  EXPECT_TRUE(view.Wheel({.S = true}, -100));
  Run(1);
  EXPECT_EQ(view.X(), 600);
  view.SetArea({100, 50, 500, 350}, 1000, 200);  // nothing lies below any more
  EXPECT_TRUE(view.Wheel({}, 1));
  Run(1);
  // With nothing to scroll vertically, the plain wheel moves sideways instead.
  EXPECT_EQ(view.X(), 600 - ScrollView::kNotch);
  EXPECT_EQ(view.Y(), 0);
  view.SetArea({100, 50, 500, 350}, 300, 200);
  EXPECT_FALSE(view.Wheel({}, -1));
}

TEST_F(ScrollViewTest, GlidesAsFastWithFewFramesAsWithMany) {
  ScrollView other = view;
  view.GlideTo(0, 600);
  other.GlideTo(0, 600);
  // Gives both views the same starting time; one then takes six frames for 0.1 s, the other a
  // single one.
  view.Advance(now);
  other.Advance(now);
  for (int i = 1; i <= 6; ++i) view.Advance(now + i / 60.0);
  other.Advance(now + 0.1);
  EXPECT_NEAR(view.Y(), other.Y(), 0.1f);
  EXPECT_TRUE(view.IsMoving());
  Run(1);
  EXPECT_FALSE(view.IsMoving());
  EXPECT_EQ(view.Y(), 600);
}

TEST_F(ScrollViewTest, AThumbLeadsFromOneEndToTheOther) {
  const IRECT thumb = view.Thumb(ScrollView::kY);
  ASSERT_TRUE(view.GrabThumb(thumb.MidX(), thumb.MidY()));
  // Puts the lower end of the thumb on the lower edge of the area, at 350, which has to mean the
  // end of the content.
  view.Pull(thumb.MidX(), 350 - thumb.H() / 2);
  Run(1);
  EXPECT_EQ(view.Y(), view.Max(ScrollView::kY));
  EXPECT_EQ(view.X(), 0);
  view.Pull(thumb.MidX(), thumb.MidY());
  Run(1);
  EXPECT_EQ(view.Y(), 0);
  EXPECT_FALSE(view.GrabThumb(300, 200));
}

TEST_F(ScrollViewTest, RevealsWithTheLeastMovement) {
  const std::pair<IRECT, float> cases[] = {
      {{0, 20, 10, 40}, 0}, {{0, 400, 10, 420}, 120}, {{0, 300, 10, 320}, 120}, {{0, 100, 10, 120}, 100}};
  for (const auto& [box, y] : cases) {
    view.Reveal(box);
    EXPECT_EQ(view.TargetY(), y);
  }
}

TEST_F(ScrollViewTest, WhatIsCarriedToAnEdgeScrollsAfterAMomentAndThenFaster) {
  view.Carry(300, 200);
  // 10 above the lower edge. From here the pointer rests, and time alone does the scrolling.
  view.Carry(300, 340);
  Run(0.24);
  EXPECT_EQ(view.TargetY(), 0);
  Run(0.2);
  const float slow = view.TargetY();
  EXPECT_GT(slow, 0);
  Run(0.5);
  const float before = view.TargetY();
  Run(0.2);
  EXPECT_GT(view.TargetY() - before, 1.5f * slow);
  EXPECT_EQ(view.TargetX(), 0);
  view.EndCarry();
  Run(1);
  EXPECT_FALSE(view.IsMoving());
}

TEST_F(ScrollViewTest, WhatComesFromAnEdgeDoesNotScrollByLyingThere) {
  view.JumpTo(0, 300);
  view.Carry(200, 330);
  // The carrying began near the edge, and 2 units closer while moving 80 sideways does not count
  // as heading for it.
  view.Carry(280, 332);  // along the edge
  Run(1);
  EXPECT_EQ(view.Y(), 300);
  view.Carry(280, 346);  // nearer to it
  Run(1);
  EXPECT_GT(view.Y(), 300);
}

}  // namespace
}  // namespace iplug::igraphics
