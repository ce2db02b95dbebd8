/*
 * Runs the envelope frame by frame and compares its level with the time set for each stage. A
 * retrigger must go on from the current level without a jump.
 */
#include "framework/synth/envelope.h"

#include <gtest/gtest.h>

using iplug::ADSREnvelope;

namespace {

constexpr double kRate = 48000;

TEST(Envelope, EachStageTakesItsTime) {
  for (const double seconds : {0.01, 0.5, 60.0}) {
    ADSREnvelope<double> env("gain");
    env.SetSampleRate(kRate);
    for (int stage : {env.kAttack, env.kDecay, env.kRelease}) env.SetStageTime(stage, 1000 * seconds);
    // Stage times are in milliseconds: 0.01 s is set as 10 and lasts 480 frames.
    const int frames = static_cast<int>(kRate * seconds);

    env.Start();
    for (int i = 0; i < frames / 2; ++i) env.Process(0.25);
    EXPECT_NEAR(env.mResult, 0.5, 1e-6);
    // One frame more than the attack lasts, so that the decay has begun.
    for (int i = 0; i < frames - frames / 2 + 1; ++i) env.Process(0.25);
    EXPECT_NEAR(env.mResult, 1.0, 0.01);
    EXPECT_NE(env.mStage, env.kAttack);
    for (int i = 0; i < frames; ++i) env.Process(0.25);
    // After its time the decay has 0.001 of the way from 1 to the sustain level left.
    EXPECT_NEAR(env.mResult, 0.25 + 0.75 * 0.001, 1e-5);

    env.Release();
    const double level = env.mResult;
    for (int i = 0; i < frames; ++i) env.Process(0.25);
    EXPECT_NEAR(env.mResult / level, 0.001, 1e-5);
    // Falls on from there to the end; the limit keeps the loop finite.
    for (int i = 0; i < frames && env.Busy(); ++i) env.Process(0.25);
    EXPECT_FALSE(env.Busy());
    EXPECT_EQ(env.Process(0.25), 0);
  }
}

TEST(Envelope, ARetriggerRisesFromWhereItIs) {
  ADSREnvelope<double> env;
  env.SetStageTime(env.kAttack, 10);
  env.Start();
  for (int i = 0; i < 1000; ++i) env.Process(0.7);
  const double before = env.mResult;
  env.Retrigger();
  EXPECT_NEAR(env.Process(0.7), before, 0.01);
}

}  // namespace
