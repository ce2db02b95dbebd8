/*
 * Checks the edits of a drawn wave's points: mirroring, adding, moving, removing, drawing a line
 * and using the pencil. Results are compared as flat lists of x and y, or by sampling the curve
 * through CustomWaveform. The edits keep the points sorted, with x from 0 to 1, and keep the two
 * end points in place.
 */
#include "instrument/synth/waves/wave_edits.h"

#include <gtest/gtest.h>

namespace {

std::vector<double> PlacesOf(const WavePoints& points) {
  std::vector<double> places;
  for (const auto& point : points) places.insert(places.end(), {point.x, point.y});
  return places;
}
using Places = std::vector<double>;

TEST(WaveEdits, AMirroredWaveRunsBackwards) {
  CustomWaveform wave;
  wave.points = {{0, -1, 0.6}, {0.25, 0.5, -0.4, 1}, {0.5, 1}, {0.5, -0.5, 0.3}, {1, 0.2}};  // with a jump
  CustomWaveform mirrored = wave;
  mirrored.points = CustomWaveform::Mirrored(mirrored.points);
  // The places 0.495 and 0.505 pass by the jump at 0.5, where the mirrored wave would answer with
  // the other side.
  for (double x = 0.005; x < 1; x += 0.01) {
    EXPECT_NEAR(mirrored.CalculateSampleFromPoints(1 - x), wave.CalculateSampleFromPoints(x), 1e-9) << x;
  }
  mirrored.points = CustomWaveform::Mirrored(mirrored.points);
  EXPECT_EQ(mirrored.points, wave.points);
}

TEST(WaveEdits, PointsStayInOrderAndInside) {
  WavePoints points = {{0, 0}, {0.5, 1}, {1, 0}};
  // The height -3 is cut to -1, and below the place 1.2 is cut to 1.
  EXPECT_TRUE(AddWavePoint(points, {0.7, -3}));
  EXPECT_TRUE(AddWavePoint(points, {1.2, 0.5}));  // before the end
  EXPECT_EQ(PlacesOf(points), (Places{0, 0, 0.5, 1, 0.7, -1, 1, 0.5, 1, 0}));
  // A point cannot pass its neighbour: 0.9 stops at 0.7. The first point keeps x = 0 and takes
  // only the new height.
  EXPECT_TRUE(MoveWavePoint(points, 1, {0.9, 0.2}));
  EXPECT_TRUE(MoveWavePoint(points, 0, {0.3, 0.1}));
  EXPECT_EQ(PlacesOf(points), (Places{0, 0.1, 0.7, 0.2, 0.7, -1, 1, 0.5, 1, 0}));
  EXPECT_FALSE(RemoveWavePoint(points, 0));
  EXPECT_FALSE(RemoveWavePoint(points, 4));
  EXPECT_TRUE(RemoveWavePoint(points, 3));
  EXPECT_FALSE(MoveWavePoint(points, 9, {}));
  while (AddWavePoint(points, {0.5, 0})) continue;
  // The loop above ends only because adding is refused once the list is full.
  EXPECT_EQ(points.size(), kMostWavePoints);
}

TEST(WaveEdits, TheLineReplacesWhatLiesBetweenItsEnds) {
  const WavePoints before = {{0, 0}, {0.2, 1, 0.5}, {0.4, -1}, {0.7, 0.3}, {1, 0}};
  for (const bool backwards : {false, true}) {
    WavePoints points = before;
    const WavePlace a{0.2, -0.5}, b{0.6, 0.5};
    EXPECT_TRUE(DrawWaveLine(points, backwards ? b : a, backwards ? a : b));
    // The old points at 0.2 and 0.4 are gone, while 0.7 lies beyond the line and stays.
    EXPECT_EQ(PlacesOf(points), (Places{0, 0, 0.2, -0.5, 0.6, 0.5, 0.7, 0.3, 1, 0}));
    // The old point at 0.2 had a curve of 0.5; a drawn line must be straight.
    EXPECT_EQ(points[1].curve, 0);
  }
  WavePoints points = before;
  EXPECT_TRUE(DrawWaveLine(points, {-1, 1}, {2, 1}));
  EXPECT_EQ(PlacesOf(points), (Places{0, 1, 1, 1}));
}

TEST(WaveEdits, ThePencilMovesWhatItTouches) {
  WavePoints points = {{0, 0}, {0.5, 1}, {1, 0}};
  // Close enough to the point at 0.5 to take it: the height changes, the place does not. At 0.6
  // nothing is near, so a point is added.
  EXPECT_TRUE(PencilWavePoint(points, {0.505, 0.2}));
  EXPECT_TRUE(PencilWavePoint(points, {-0.01, 0.4}));  // the end, from beyond it
  EXPECT_TRUE(PencilWavePoint(points, {0.6, 0.3}));
  EXPECT_EQ(PlacesOf(points), (Places{0, 0.4, 0.5, 0.2, 0.6, 0.3, 1, 0}));
}

TEST(WaveEdits, AHandleLiesOnItsWay) {
  for (const auto& from : {CustomWaveform::Point{0, -0.5, 0.7}, {0, 0.8, -0.3}, {0, 0.1, 0.9, 1}}) {
    CustomWaveform wave;
    wave.points = {from, {0.5, 0.4}, {1, 0}};
    const WavePlace handle = WaveHandle(wave.points, 0);
    EXPECT_NEAR(handle.x, 0.25, 1e-9);
    EXPECT_NEAR(handle.y, wave.CalculateSampleFromPoints(0.25), 1e-9);
  }
}

}  // namespace
