/*
 * Checks automation lanes from the single curve up to whole edits. A lane is a list of points in
 * order of their beats, and each point's shape and curve bend the segment that begins there.
 * Evaluate reads a lane at a beat, and the tests for thinning, slicing and pasting use it to
 * compare a lane before and after, so that the curve counts and not the exact points.
 */
#include "instrument/sequencer/automation.h"

#include <gtest/gtest.h>

#include <cmath>

#include "instrument/sequencer/songs.h"

namespace velmora_seq {
namespace {

AutomationEnvelope Lane(std::vector<AutomationPoint> points) {
  return MakeEnvelope(41, std::move(points));
}

TEST(Automation, EachShapeHasItsCurve) {
  struct Case {
    PointShape shape;
    float curve, t, value;
  };
  // Curve 0.5 squares t, so 0.5 gives 0.25, and -0.5 mirrors that to 0.75. Bezier with curve 0 is
  // 3t² - 2t³, which at 0.25 is 0.1875 - 0.03125 = 0.15625. A curve of 7 acts like 1, t is held
  // between 0 and 1, and an instant point keeps its value until t reaches 1.
  const Case cases[] = {
      {kShapeLinear, 0.9f, 0.3f, 0.3f},
      {kShapePower, 0.005f, 0.3f, 0.3f},
      {kShapePower, 0.5f, 0.5f, 0.25f},
      {kShapePower, -0.5f, 0.5f, 0.75f},
      {kShapeBezier, 0, 0.25f, 0.15625f},
      {kShapeBezier, 1, 0.5f, 0.125f},
      {kShapeBezier, 7, 0.5f, 0.125f},
      {kShapeBezier, -1, 0.5f, 0.875f},
      {kShapeInstant, 0, 0.9999f, 0},
      {kShapeInstant, 0, 1, 1},
      {kShapeLinear, 0, 2, 1},
      {kShapeLinear, 0, -1, 0},
  };
  for (const Case& c : cases)
    EXPECT_FLOAT_EQ((AutomationPoint{0, 0, c.curve, c.shape}.Interpolate(c.t)), c.value)
        << c.shape << " " << c.curve << " at " << c.t;
}

TEST(Automation, ValuesWrapAtTheSongsEnd) {
  // The second argument is the song's length, and 0 means no wrapping. With length 4, beats 6 and
  // -2 both land on 2, while without it beat 6 holds the last value.
  const AutomationEnvelope ramp = Lane({{0, 0}, {4, 1}});
  EXPECT_FLOAT_EQ(ramp.Evaluate(2, 0), 0.5f);
  EXPECT_FLOAT_EQ(ramp.Evaluate(6, 4), 0.5f);
  EXPECT_FLOAT_EQ(ramp.Evaluate(-2, 4), 0.5f);
  EXPECT_FLOAT_EQ(ramp.Evaluate(6, 0), 1);
  EXPECT_FLOAT_EQ(ramp.Evaluate(std::nanf(""), 4), 0);
  // An empty lane rests in the middle, at 0.5.
  EXPECT_FLOAT_EQ(Lane({}).Evaluate(3, 4), 0.5f);
  EXPECT_FLOAT_EQ(Lane({{2, 0.3f}}).Evaluate(0, 4), 0.3f);
  // Two points only 0.000005 beats apart: even at the second one's beat, the first one's value is
  // given.
  EXPECT_FLOAT_EQ(Lane({{1, 0}, {2, 0.25f}, {2.000005f, 0.75f}, {3, 1}}).Evaluate(2.000005f, 0), 0.25f);
}

TEST(Automation, APointOnTheCurveTakesTheSegmentsShape) {
  const AutomationEnvelope lane = Lane({{2, 0.2f, 0.7f, kShapeBezier}, {4, 1}});
  EXPECT_EQ(lane.PointOnCurve(3).shape, kShapeBezier);
  EXPECT_FLOAT_EQ(lane.PointOnCurve(3).curve, 0.7f);
  // Before the first point there is no segment to take after, so a straight one with the first
  // value is made.
  const AutomationPoint before = lane.PointOnCurve(1);
  EXPECT_EQ(before.shape, kShapePower);
  EXPECT_EQ(before.curve, 0);
  EXPECT_FLOAT_EQ(before.value, 0.2f);
}

TEST(Automation, RecordedLanesAreThinned) {
  AutomationEnvelope straight = Lane({}), level = Lane({}), wave = Lane({});
  for (int i = 0; i < 400; ++i) {
    const float beat = static_cast<float>(i) / 50;
    straight.points.push_back({beat, beat / 8});
    level.points.push_back({beat, 0.3f});
    wave.points.push_back({beat, 0.5f + 0.4f * std::sin(beat)});
  }
  // Copied before the thinning, to measure the thinned wave against each recorded point.
  const AutomationEnvelope recorded = wave;
  for (AutomationEnvelope* lane : {&straight, &level, &wave}) SimplifyAutomation(*lane, 0.002f);
  EXPECT_EQ(straight.points.size(), 2u);
  EXPECT_EQ(level.points.size(), 1u);
  EXPECT_LT(wave.points.size(), 60u);
  for (const AutomationPoint& point : recorded.points)
    EXPECT_NEAR(wave.Evaluate(point.beat, 0), point.value, 0.0021f);

  AutomationEnvelope bent =
      Lane({{0, 0, 0.5f, kShapePower}, {1, 0.5f}, {2, 0.5f}, {2, 1, 0, kShapeInstant}, {3, 0.2f}});
  // A tolerance of 1 spans the whole range of values, so a point that stays does so because of its
  // shape or its neighbour's, not because of its distance.
  SimplifyAutomation(bent, 1);
  ASSERT_EQ(bent.points.size(),
            4u);  // of two points at one beat the later stays, bent segments keep their ends
  EXPECT_FLOAT_EQ(bent.points[2].value, 1);
}

TEST(Automation, ASliceIsTheSameCurve) {
  const AutomationEnvelope lanes[] = {
      Lane({{0, 0}, {8, 1}}),
      Lane({{3, 0}, {8, 1}}),  // starts inside the slice
      Lane({{0, 0, 0.6f, kShapePower}, {3, 1, -0.4f, kShapeBezier}, {5, 0.2f, 0, kShapeInstant}, {9, 0.9f}}),
      Lane({{0, 0}, {4, 0.1f}, {4, 0.9f}, {8, 0.5f}}),  // a jump inside
      Lane({{0, 0.1f, 0, kShapeInstant}, {3, 0.7f, 0, kShapeInstant}, {9, 0.4f}}),
  };
  for (const AutomationEnvelope& lane : lanes) {
    // From beat 2, five beats long, with the slice's own beats counted from 0.
    const AutomationEnvelope slice = SliceAutomation(lane, 2, 5);
    EXPECT_EQ(slice.target, 41);
    EXPECT_EQ(slice.points.front().beat, 0);
    EXPECT_EQ(slice.points.back().beat, 5);
    // The odd start keeps the samples off whole beats, where some lanes jump and either side would
    // be right.
    for (float beat = 0.03f; beat < 5; beat += 0.05f)
      EXPECT_NEAR(slice.Evaluate(beat, 0), lane.Evaluate(beat + 2, 0), 0.001f)
          << &lane - lanes << " at " << beat;
  }
  const AutomationEnvelope plain = SliceAutomation(lanes[0], 2, 4);
  ASSERT_EQ(plain.points.size(), 2u);
  // The ramp climbs 1/8 a beat, so beats 2 and 6 give 0.25 and 0.75.
  EXPECT_FLOAT_EQ(plain.points[0].value, 0.25f);
  EXPECT_FLOAT_EQ(plain.points[1].value, 0.75f);
  EXPECT_TRUE(SliceAutomation(lanes[0], 2, 0).points.empty());
}

TEST(Automation, PastingReplacesOnlyItsPlace) {
  const AutomationEnvelope old = Lane({{0, 0}, {16, 1}});
  const AutomationEnvelope clip = Lane({{0, 1}, {2, 0.5f}});
  AutomationEnvelope lane = old;
  PasteAutomation(lane, clip, 4, 2, 16);
  // Just outside the pasted beats 4 to 6 the old ramp must still be heard, so the paste needs
  // points of its own at both edges.
  for (const float beat : {1.0f, 3.9f, 6.1f, 15.0f})
    EXPECT_NEAR(lane.Evaluate(beat, 0), old.Evaluate(beat, 0), 1e-4f);
  for (const float beat : {4.01f, 5.0f, 5.99f})
    EXPECT_NEAR(lane.Evaluate(beat, 0), clip.Evaluate(beat - 4, 0), 1e-4f);

  PasteAutomation(lane, clip, 0, 2, 16);
  EXPECT_FLOAT_EQ(lane.points.front().value, 1);
  // Only one of the clip's two beats fits before beat 16, and halfway from 1 to 0.5 it stands at
  // 0.75.
  PasteAutomation(lane, clip, 15, 2, 16);  // ends with the song
  EXPECT_LE(lane.points.back().beat, 16);
  EXPECT_NEAR(lane.points.back().value, 0.75f, 1e-4f);
  EXPECT_TRUE(std::is_sorted(lane.points.begin(), lane.points.end(),
                             [](const auto& a, const auto& b) { return a.beat < b.beat; }));
}

}  // namespace
}  // namespace velmora_seq
