#include "instrument/sequencer/lane_edits.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

constexpr float kLength = 512;

TEST(LaneEdits, EachNewLaneHasATargetOfItsOwn) {
  const int32_t offered[] = {41, 0, 42};
  std::vector<AutomationEnvelope> lanes;
  while (const auto target = NextTarget(lanes, offered)) lanes.push_back(FlatLane(*target, "", 0.3f, 16));
  ASSERT_EQ(lanes.size(), 3u);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(lanes[i].target, offered[i]);
  EXPECT_EQ(lanes[0].Evaluate(9, 16), 0.3f);
}

TEST(LaneEdits, PointsStopBeforeTheirNeighboursAndStayApart) {
  // Late in the song, where a beat can't tell much less.
  AutomationEnvelope lane = MakeEnvelope(0, {{499, 0.2f}, {500, 0.5f}, {501, 0.9f}, {502, 0.4f}});
  const PointDrag drag(lane, {1, 2}, kLength);
  drag.Move(lane, 5, 0.5f);
  EXPECT_GT(lane.points[3].beat, lane.points[2].beat);
  EXPECT_NEAR(lane.points[1].beat, 501, 0.001) << "they stop as one";
  EXPECT_FLOAT_EQ(lane.points[1].value, 0.6f);
  EXPECT_FLOAT_EQ(lane.points[2].value, 1);
  drag.Move(lane, -5, -1);
  EXPECT_GT(lane.points[1].beat, lane.points[0].beat);
  EXPECT_FLOAT_EQ(lane.points[1].value, 0);
  EXPECT_EQ(PutPoint(lane, {lane.points[1].beat, 0.7f}), 1) << "both are still there";
  EXPECT_EQ(lane.points.size(), 4u);
  EXPECT_EQ(lane.points[1].value, 0.7f);
}

TEST(LaneEdits, ALineReplacesWhatItPassesOver) {
  const AutomationEnvelope before =
      MakeEnvelope(0, {{0, 0}, {4, 0.8f}, {5, 0.1f}, {6, 0.9f}, {16, 0.2f, 0.7f}, {20, 1}});
  AutomationEnvelope lane = before;
  LineDraw line(lane, 32);
  line.DrawTo(lane, 4.5f, 0.5f);
  line.DrawTo(lane, 7, 0.5f);
  const PointChoice drawn = line.DrawTo(lane, 6, 0.3f);  // back again
  for (float beat = 0.01f; beat < 32; beat += 0.1f) {
    float wanted = before.Evaluate(beat, 32);
    if (beat > 4.5f && beat < 6) wanted = 0.5f - (beat - 4.5f) * (0.2f / 1.5f);
    if (beat > 6 && beat < 7) wanted = 0.3f + (beat - 6) * 0.2f;
    EXPECT_NEAR(lane.Evaluate(beat, 32), wanted, 0.005) << beat;
  }
  EXPECT_EQ(drawn.size(), 3u);
}

TEST(LaneEdits, CopiedPointsMoveBackFromTheSongsEnd) {
  AutomationEnvelope lane = MakeEnvelope(0, {{1, 0.1f}, {3, 0.2f}, {7, 0.3f}});
  const auto copied = CopyPoints(lane, {0, 2, 9});
  ASSERT_EQ(copied.size(), 2u);
  EXPECT_EQ(PastePoints(lane, copied, 14, 16), (PointChoice{3, 4}));
  EXPECT_EQ(lane.points[3].beat, 10);
  EXPECT_EQ(lane.points[4].beat, 16);
  EXPECT_TRUE(PastePoints(lane, copied, 0, 5).empty());
  RemovePoints(lane, {0, 3});
  EXPECT_EQ(lane.points.size(), 3u);
}

TEST(LaneEdits, ShapesTakeTurns) {
  AutomationEnvelope lane = MakeEnvelope(0, {{0, 0}, {1, 1}, {2, 0}});
  const PointShape turns[] = {kShapePower, kShapeBezier, kShapeInstant, kShapeLinear, kShapePower};
  for (const PointShape shape : turns) {
    TurnShape(lane, {0, 1});
    EXPECT_EQ(lane.points[0].shape, shape);
    EXPECT_EQ(lane.points[1].shape, shape);
  }
  BendSegment(lane, 0, -3);
  EXPECT_EQ(lane.points[0].curve, -1);
}

}  // namespace
}  // namespace velmora_seq
