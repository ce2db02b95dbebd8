/*
 * Checks the rows of arpeggiator steps: what a tie changes, how tied steps share one length, and
 * how a drag becomes a value. A tie at step i joins it to step i + 1, and a chain's length is its
 * full steps plus the part of the last one that sounds.
 */
#include "blocks/arp/steps.h"

#include <gtest/gtest.h>

namespace blocks {
namespace {

ArpSteps FullSteps() {
  ArpSteps steps;
  for (const ArpSteps::Row row : {ArpSteps::kGate, ArpSteps::kVelocity}) steps.rows[row].fill(1);
  return steps;
}

TEST(ArpSteps, ATieLetsTheFirstStepRingIntoTheSecondAndGivesBothItsPitch) {
  ArpSteps steps = FullSteps();
  steps.rows[ArpSteps::kGate][2] = 0.2;
  steps.rows[ArpSteps::kGate][3] = 0.5;
  steps.rows[ArpSteps::kPitch][2] = 7;
  steps.rows[ArpSteps::kVelocity][2] = 0.6;
  steps.ToggleTie(2);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][2], 1);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][3], 0.5);
  EXPECT_EQ(steps.rows[ArpSteps::kPitch][3], 7);
  EXPECT_EQ(steps.rows[ArpSteps::kVelocity][3], 0.6);
  const ArpSteps tied = steps;
  steps.ToggleTie(2);
  EXPECT_EQ(steps.rows, tied.rows) << "parting them changes nothing else";
}

TEST(ArpSteps, TiedStepsHaveOneLength) {
  ArpSteps steps = FullSteps();
  // Steps 4, 5 and 6 are one chain now: 1 + 1 + 0.4 = 2.4, whichever of them is asked.
  steps.tied[4] = steps.tied[5] = true;
  steps.rows[ArpSteps::kGate][6] = 0.4;
  EXPECT_DOUBLE_EQ(steps.ValueAt(ArpSteps::kGate, 5), 2.4);
  // 40 units of dragging add 0.2.
  steps.Set(ArpSteps::kGate, 5, DraggedStep(ArpSteps::kGate, 2.4, 40, false, 3));
  EXPECT_DOUBLE_EQ(steps.ValueAt(ArpSteps::kGate, 4), 2.6);
  // Spread from the chain's start: 1, 0.5 and 0.
  steps.Set(ArpSteps::kGate, 5, 1.5);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][5], 0.5);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][6], 0);
  steps.Set(ArpSteps::kGate, 5, 0.04);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][4], 0) << "what can't be heard is off";
  // The last argument sets the whole row, and the chain takes 0.7 as its total length, so its
  // second step gets 0.
  steps.Set(ArpSteps::kGate, 0, 0.7, true);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][4], 0.7);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][5], 0);
  EXPECT_EQ(steps.rows[ArpSteps::kGate][15], 0.7);
}

TEST(ArpSteps, FiveUnitsAreASemitone) {
  EXPECT_EQ(DraggedStep(ArpSteps::kPitch, 0, 100, false, 1), 20);
  // The fine drag is four times slower; below, 1000 units would be 200 semitones and stop at 24.
  EXPECT_EQ(DraggedStep(ArpSteps::kPitch, 0, 100, true, 1), 5);
  EXPECT_EQ(DraggedStep(ArpSteps::kPitch, 0, 1000, false, 1), 24);
}

}  // namespace
}  // namespace blocks
