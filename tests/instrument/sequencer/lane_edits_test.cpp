/*
 * Edits automation lanes by their points: new targets, dragging, drawing lines, copying and
 * pasting, shapes. Edits change the lane in place, and several name the points concerned by index,
 * as a PointChoice that the next edit can take. PointDrag and LineDraw are made from the lane as
 * it was and then take several calls. Most checks sample the curve with Evaluate instead of
 * comparing points, since pasting and drawing may add points of their own to hold the old line
 * beside the new one.
 */
#include "instrument/sequencer/lane_edits.h"

#include <gtest/gtest.h>

#include <cmath>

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
  // The second point is held by the one at 502, and both go about one beat. At this height
  // neighbouring floats are some 0.00003 apart, so a smaller gap would vanish.
  EXPECT_NEAR(lane.points[1].beat, 501, 0.001) << "they stop as one";
  // Values stop as one as well: 0.9 can rise by 0.1 only, so 0.5 becomes 0.6.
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
  // The hand has been at 7 already, and going back to 6 puts a point between without removing the
  // later one.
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
  const CopiedPoints copied = CopyPoints(lane, {0, 2, 9});
  ASSERT_EQ(copied.points.size(), 2u);
  // The span of 6 beats doesn't fit behind 14, so it starts at 10. Index 3 is a point the paste
  // added before it, which makes six in all.
  EXPECT_EQ(PastePoints(lane, copied, 14, 16), (PointChoice{4, 5}));
  EXPECT_EQ(lane.points[4].beat, 10);
  EXPECT_EQ(lane.points[5].beat, 16);
  // Six beats don't fit into a song of 5, and the lane stays as it was.
  EXPECT_TRUE(PastePoints(lane, copied, 0, 5).empty());
  RemovePoints(lane, {0, 3});
  EXPECT_EQ(lane.points.size(), 4u);
}

// Whatever lay there, and however many follow each other: nothing of it shows, not even for a moment.
TEST(LaneEdits, ACopiedCurveTakesThePlaceOfWhatLiesThere) {
  const AutomationEnvelope source = MakeEnvelope(
      0, {{0, 0.1f}, {1.5f, 0.9f, 0.6f, kShapePower}, {3.25f, 0.4f, 0.5f, kShapeBezier}, {6, 1}});
  const AutomationEnvelope old = MakeEnvelope(0, {{0, 1}, {9, 0}, {11, 1}, {13.9f, 0}, {17, 1}, {32, 0}});
  const CopiedPoints copied = CopyPoints(source, {0, 1, 2}, 4);
  AutomationEnvelope lane = old;
  for (const float beat : {8, 12, 16}) PastePoints(lane, copied, beat, 32);
  for (float beat = 0.013f; beat < 32; beat += 0.02f) {
    const bool isCopy = beat > 8 && beat < 20;
    // The pastes lie end to end from 8 to 20, each 4 beats long, so the remainder of 4 gives the
    // place in the source.
    const float wanted = isCopy ? source.Evaluate(std::fmod(beat, 4.0f), 0) : old.Evaluate(beat, 0);
    EXPECT_NEAR(lane.Evaluate(beat, 0), wanted, 0.002) << beat;
  }
}

// A hand begins a little late, and lets go a little before the bar. A frame takes the ends of the old line
// beside the curve, too, or doesn't.
TEST(LaneEdits, DrawnCurvesInARowJoin) {
  AutomationEnvelope drawn = MakeEnvelope(0, {{0, 1}, {32, 1}});
  LineDraw line(drawn, 32);
  for (const auto& [beat, value] : {std::pair(4.1f, 0.1f), {8.f, 0.5f}, {11.8f, 0.1f}})
    line.DrawTo(drawn, beat, value);
  for (const PointChoice& framed : {PointChoice{1, 2, 3, 4, 5}, {2, 3, 4}}) {
    AutomationEnvelope lane = drawn;
    const CopiedPoints copied = CopyPoints(lane, framed, 8, 0.4f);
    for (const float beat : {12, 20}) PastePoints(lane, copied, beat, 32);
    // The drawn curve lasts 7.7 beats but repeats every 8. In the gaps the old line at 1 would
    // show as a spike, and 0.51 is just above the curve's own peak.
    for (float beat = 4.11f; beat < 28; beat += 0.02f) EXPECT_LT(lane.Evaluate(beat, 0), 0.51f) << beat;
    EXPECT_EQ(lane.Evaluate(28.1f, 0), 1);
  }
}

// Also where it jumps right before a bar: that is meant.
TEST(LaneEdits, ACopiedRhythmIsTheSameRhythm) {
  AutomationEnvelope lane = MakeEnvelope(0, {{0, 1}});
  const auto jump = [&](float beat, float value) {
    // Two points 0.0001 apart make a jump and still have different beats.
    lane.points.push_back({beat - 0.0001f, lane.points.back().value});
    lane.points.push_back({beat, value});
  };
  for (int bar = 0; bar < 2; ++bar)
    for (const auto& [beat, value] : {std::pair(0.125f, 0.f), {2.f, 0.5f}, {3.875f, 1.f}, {4.f, 0.8f}})
      jump(4 * bar + beat, value);
  const AutomationEnvelope source = lane;
  PointChoice framed;
  // Takes both points of the jump at 4 into the frame. The second bar's points end the loop, which
  // doesn't check the size.
  for (int i = 0; lane.points[i].beat < 4.0001f; ++i) framed.insert(i);
  const CopiedPoints copied = CopyPoints(lane, framed, 4, 0.2f);
  for (const float beat : {4, 8, 12}) PastePoints(lane, copied, beat, 32);
  for (float beat = 0.01f; beat < 16; beat += 0.02f)
    EXPECT_EQ(lane.Evaluate(beat, 0), source.Evaluate(std::fmod(beat, 4.f), 0)) << beat;
}

TEST(LaneEdits, ASinglePointGoesIntoTheLineThatIsThere) {
  AutomationEnvelope lane = MakeEnvelope(0, {{0, 0}, {8, 1}, {16, 0}});
  PastePoints(lane, CopyPoints(lane, {1}, 1), 12, 16);
  // No points are added to hold the line, so it falls from 1 at 12 to 0 at 16 and is 0.5 between.
  EXPECT_EQ(lane.points.size(), 4u);
  EXPECT_EQ(lane.Evaluate(14, 0), 0.5f);
}

// One end by itself moves away from the other, since the hand may want a slope, but never stops before it.
TEST(LaneEdits, BothEndsOfAJumpArePulledSideways) {
  const AutomationEnvelope flat = MakeEnvelope(0, {{0, 0.5f}, {32, 0.5f}});
  for (const float way : {-2.f, 3.f}) {
    AutomationEnvelope lane = flat;
    const PointChoice pasted =
        PastePoints(lane, CopyPoints(MakeEnvelope(0, {{0, 0}, {4, 0.2f}}), {0, 1}, 4), 8, 32);
    // The pasted choice is enough to take both jumps along, so the flat line closes up behind the
    // curve and gives way before it.
    PointDrag(lane, pasted, 32).Move(lane, way, 0);
    for (const float beat : {7.9f, 12.1f}) EXPECT_NEAR(lane.Evaluate(beat + way, 0), 0.5f, 0.001) << way;
    for (const float beat : {8.1f, 11.9f}) EXPECT_LT(lane.Evaluate(beat + way, 0), 0.3f) << way;

    PointDrag(lane, {*pasted.rbegin()}, 32).Move(lane, 2, 0);
    EXPECT_NEAR(lane.Evaluate(13.9f + way, 0), 0.2f, 0.02) << "the jump goes along";
    PointDrag(lane, {*pasted.rbegin()}, 32).Move(lane, -1, 0);
    // The last point goes back to 13 + way while the outer end of the jump stays at 14 + way, and
    // half way from 0.2 to 0.5 is 0.35.
    EXPECT_NEAR(lane.Evaluate(13.5f + way, 0), 0.35f, 0.02) << "a slope";
  }
}

TEST(LaneEdits, ShapesTakeTurns) {
  AutomationEnvelope lane = MakeEnvelope(0, {{0, 0}, {1, 1}, {2, 0}});
  // Starts from linear and goes once round all four shapes, then one further to show that the
  // round begins again.
  const PointShape turns[] = {kShapePower, kShapeBezier, kShapeInstant, kShapeLinear, kShapePower};
  for (const PointShape shape : turns) {
    TurnShape(lane, {0, 1});
    EXPECT_EQ(lane.points[0].shape, shape);
    EXPECT_EQ(lane.points[1].shape, shape);
  }
  BendSegment(lane, 0, -3);
  // The bend is limited to -1, however far the hand goes.
  EXPECT_EQ(lane.points[0].curve, -1);
}

}  // namespace
}  // namespace velmora_seq
