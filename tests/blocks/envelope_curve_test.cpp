/*
 * Checks the labels of envelope stages: milliseconds with one decimal below 1000, seconds with two
 * from there on, percent for sustain, and nothing without a stage.
 */
#include "blocks/waves/envelope_curve.h"

#include <gtest/gtest.h>

namespace blocks {
namespace {

TEST(EnvelopeCurve, TimesReadAsPeopleSayThem) {
  EXPECT_EQ(StageText(Envelope::kAttack, 999.9), "A: 999.9 ms");
  EXPECT_EQ(StageText(Envelope::kAttack, 1000), "A: 1.00 s");
  EXPECT_EQ(StageText(Envelope::kSustain, 70), "S: 70%");
  EXPECT_EQ(StageText(Envelope::kRelease, 300), "R: 300.0 ms");
  EXPECT_EQ(StageText(Envelope::kNone, 1), "");
}

}  // namespace
}  // namespace blocks
