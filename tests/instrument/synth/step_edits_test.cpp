/*
 * Checks the edits made by hand on an arpeggiator's steps: tying, dragging, setting and resetting.
 * Each test starts from default ArpSteps, edits them in place and reads the raw values back. Steps
 * tied to their next one form a chain, which is edited as one note.
 */
#include "instrument/synth/arpeggiator/step_edits.h"

#include <gtest/gtest.h>

namespace {

using S = ArpSteps;

TEST(StepEdits, TiedStepsBecomeOneNote) {
  ArpSteps steps;
  steps.values[S::kGate][2] = 0.2;
  steps.values[S::kGate][3] = 0.5;
  steps.values[S::kPitch][2] = 7;
  steps.values[S::kVelocity][2] = 0.3;
  ToggleTie(steps, 2);
  EXPECT_EQ(steps.Gate(2), 1);
  EXPECT_EQ(steps.Gate(3), 0.5);
  EXPECT_EQ(steps.values[S::kPitch][3], 7);
  EXPECT_EQ(steps.values[S::kVelocity][3], 0.3);
  const ArpSteps tied = steps;
  ToggleTie(steps, 2);
  // Letting go may clear only the flag, so with the flag put back the whole struct must match the
  // copy.
  steps.tied[2] = true;
  EXPECT_EQ(steps, tied) << "letting go changed something else";
  ToggleTie(steps, 15);
  EXPECT_EQ(steps, tied) << "the last step has no next one";
}

TEST(StepEdits, ALengthFillsTheStepsOfItsChain) {
  ArpSteps steps;
  steps.tied[4] = steps.tied[5] = true;
  steps.values[S::kGate][6] = 0.4;
  // Steps 4 to 6 are the chain: 1 + 1 + 0.4 = 2.4. The drag of 40 below adds 0.2, which ends up in
  // the last step as 0.6.
  EXPECT_DOUBLE_EQ(StepValue(steps, S::kGate, 5), 2.4);
  SetStep(steps, S::kGate, 5, DraggedStep(S::kGate, 2.4, 40, false), false);
  EXPECT_EQ(steps.Gate(4), 1);
  EXPECT_EQ(steps.Gate(5), 1);
  EXPECT_NEAR(steps.Gate(6), 0.6, 1e-9);
  SetStep(steps, S::kGate, 5, 0.04, false);
  EXPECT_EQ(StepValue(steps, S::kGate, 6), 0);
  EXPECT_EQ(steps.Gate(7), 1);

  SetStep(steps, S::kGate, 4, 1.5, true);  // half a step for each chain
  EXPECT_EQ(steps.Gate(0), 0.5);
  EXPECT_EQ(steps.Gate(4), 0.5);
  EXPECT_EQ(steps.Gate(5), 0);
}

TEST(StepEdits, FollowTheHand) {
  EXPECT_EQ(DraggedStep(S::kPitch, 0, 5, false), 1);
  EXPECT_EQ(DraggedStep(S::kPitch, 0, 100, true), 5);
  EXPECT_EQ(DraggedStep(S::kPitch, 20, 100, false), 24);
  EXPECT_DOUBLE_EQ(DraggedStep(S::kGate, 0.5, 200, false), 1.5);
  EXPECT_EQ(DraggedStep(S::kVelocity, 0.5, -1000, false), 0);

  ArpSteps steps;
  steps.tied[1] = true;
  SetStep(steps, S::kPitch, 2, -3, false);
  EXPECT_EQ(steps.values[S::kPitch][1], -3);
  EXPECT_EQ(steps.values[S::kPitch][3], 0);
  SetStep(steps, S::kVelocity, 2, 0.2, true);
  EXPECT_EQ(steps.values[S::kVelocity][15], 0.2);
  // Step 1 is tied to step 2, so this must clear the pitch of both, or the comparison with fresh
  // steps fails.
  ResetStep(steps, S::kPitch, 1, false);
  ResetStep(steps, S::kVelocity, 1, true);
  steps.tied[1] = false;
  EXPECT_EQ(steps, ArpSteps());
}

}  // namespace
