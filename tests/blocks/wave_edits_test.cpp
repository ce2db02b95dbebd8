/*
 * Checks the edits of a hand-drawn wave, a list of points whose x never falls. The first and last
 * point stay at x 0 and 1 and change only in height, which is kept between -1 and 1.
 */
#include "blocks/wave_editor/wave_edits.h"

#include <gtest/gtest.h>

namespace blocks {
namespace {

bool IsSorted(const WavePoints& points) {
  return std::is_sorted(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.x < b.x; });
}

TEST(WaveEdits, ALineTakesThePlaceOfWhatItPasses) {
  for (const bool backwards : {false, true}) {
    WavePoints points = CustomWaveform::SinePoints();
    const WavePlaceXY left{0.2, 0.5}, right{0.6, -0.5};
    if (backwards) {
      DrawLine(points, right, left);
    } else {
      DrawLine(points, left, right);
    }
    // The points between 0.2 and 0.6 are gone, and those outside are untouched, whichever way the
    // line was drawn.
    EXPECT_EQ(points, (WavePoints{{0, 0}, {0.2, 0.5}, {0.6, -0.5}, {0.75, -1}, {1, 0}}));
  }
}

TEST(WaveEdits, TheEndsStayWhateverComes) {
  WavePoints points = CustomWaveform::SinePoints();
  EXPECT_FALSE(RemovePoint(points, 0));
  EXPECT_FALSE(RemovePoint(points, 4));
  MovePoint(points, 4, {0.2, 3});
  EXPECT_EQ(points.back(), (CustomWaveform::Point{1, 1}));
  MovePoint(points, 1, {0.9, 0});
  EXPECT_EQ(points[1].x, 0.5) << "no further than its neighbour";
  // Reaches past both ends, so only the two end points remain, at the line's height.
  DrawLine(points, {-1, 1}, {2, 1});
  EXPECT_EQ(points, (WavePoints{{0, 1}, {1, 1}}));
  PencilPoint(points, {1.4, -0.5});
  EXPECT_EQ(points, (WavePoints{{0, 1}, {1, -0.5}}));
}

TEST(WaveEdits, AStrokeOfThePencilStaysInOrderAndHasAnEnd) {
  WavePoints points = CustomWaveform::SinePoints();
  // Sweeps across the wave five times and begins a sixth, so points are also put between older
  // ones.
  for (int i = 0; i < 5000; ++i) PencilPoint(points, {i % 977 / 977.0, i % 13 / 13.0});
  EXPECT_TRUE(IsSorted(points));
  EXPECT_LE(points.size(), kMostWavePoints);
}

TEST(WaveEdits, ABendIsHeldWhereTheWaveGoesThrough) {
  CustomWaveform wave;
  for (const double curve : {-0.6, 0.0, 0.6}) {
    for (const double end : {-1.0, 1.0}) {
      // The bend belongs to the point on its left.
      wave.points = {{0, 0, curve}, {0.4, end}, {1, 0}};
      const WavePlaceXY handle = HandleOf(wave.points, 0);
      EXPECT_NEAR(handle.y, wave.CalculateSampleFromPoints(handle.x), 1e-9) << curve << " " << end;
    }
  }
}

TEST(WaveEdits, AMirroredWaveIsTheSameFromTheOtherSide) {
  CustomWaveform wave, mirrored;
  // Two points at 0.3 make a jump. The wave has no single value there, so the places compared
  // below keep clear of it. Mirroring also has to hand each bend to the point at its other end.
  wave.points = {{0, 0, 0.4}, {0.3, 1, -0.7, 1}, {0.3, -1, 0.5}, {1, 0.2}};
  mirrored.points = CustomWaveform::Mirrored(wave.points);
  for (const double x : {0.1, 0.2, 0.35, 0.6, 0.9})
    EXPECT_NEAR(mirrored.CalculateSampleFromPoints(1 - x), wave.CalculateSampleFromPoints(x), 1e-9) << x;
}

}  // namespace
}  // namespace blocks
