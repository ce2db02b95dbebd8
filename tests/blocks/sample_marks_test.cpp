/*
 * Checks where the marks of a sample lie, how far its loop can be shifted, and how handles that
 * would cover each other are stacked. Places are fractions from 0 to 1.
 */
#include "blocks/waves/sample_marks.h"

#include <gtest/gtest.h>

namespace blocks {
namespace {

using M = SampleMarks;

TEST(SampleMarks, AReversedSampleIsMarkedTheOtherWayRound) {
  const M marks{
      .begin = 0.1, .loopStart = 0.2, .loopEnd = 0.5, .shift = 0.1, .isSample = true, .reversed = true};
  EXPECT_DOUBLE_EQ(marks.PlaceOf(M::kBegin), 0.1);  // where the notes begin
  // The shift comes first, then the mirroring: 1 - (0.2 + 0.1) = 0.7, and 1 - (0.5 + 0.1) = 0.4
  // for the end.
  EXPECT_DOUBLE_EQ(marks.PlaceOf(M::kLoopStart), 0.7);
  EXPECT_DOUBLE_EQ(marks.PlaceOf(M::kLoopEnd), 0.4);
  EXPECT_DOUBLE_EQ(marks.PlaceOf(M::kLoop), 0.55);
}

TEST(SampleMarks, TheLoopStopsWhereOneOfItsEndsDoes) {
  const M marks{.loopStart = 0.2, .loopEnd = 0.7};
  // 1 - 0.7 = 0.3 is left on the right, and 0.2 on the left. Settled below moves the shift into
  // both ends and clears it, so it can't count twice.
  EXPECT_DOUBLE_EQ(marks.LimitedShift(0.9), 0.3);
  EXPECT_DOUBLE_EQ(marks.LimitedShift(-0.9), -0.2);
  const M moved = M{.loopStart = 0.2, .loopEnd = 0.7, .shift = -0.1}.Settled();
  EXPECT_DOUBLE_EQ(moved.loopStart, 0.1);
  EXPECT_DOUBLE_EQ(moved.loopEnd, 0.6);
  EXPECT_EQ(moved.shift, 0);
}

TEST(SampleMarks, HandlesOfAShortLoopHangBelowEachOther) {
  const M marks{.begin = 0.3, .loopStart = 0.3, .loopEnd = 0.301, .isSample = true, .loops = true};
  constexpr float kWidth = 10;
  EXPECT_EQ(marks.DropOf(M::kBegin, kWidth), 0);
  EXPECT_FLOAT_EQ(marks.DropOf(M::kLoopStart, kWidth), 1.1f);
  EXPECT_FLOAT_EQ(marks.DropOf(M::kLoopEnd, kWidth), 2.2f);
}

}  // namespace
}  // namespace blocks
