/*
 * Covers small helpers: note values chosen by a position, the guard against denormal numbers, the
 * random generator and the clock that tests can set. The guard and the test clock act only within
 * their scope, so their tests also look at what holds after it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "support/dsp/denormals.h"
#include "support/dsp/sync_steps.h"
#include "support/random.h"
#include "support/steady_clock.h"

TEST(SyncSteps, APositionSelectsItsNoteValue) {
  EXPECT_STREQ(SyncStepAt(0).label, "32/1");
  EXPECT_STREQ(SyncStepAt(1).label, "1/1024");
  // Multiplied by 31.999 this is 8.01, just past a whole number, so rounding can't drop it into
  // the step before.
  EXPECT_STREQ(SyncStepAt(8.01 / 31.999).label, "1/1");
  EXPECT_EQ(SyncStepAt(8.01 / 31.999).beats, 1);
  EXPECT_EQ(SyncStepIndex(-3), 0);
  EXPECT_EQ(SyncStepIndex(1e300), 31);
  // NaN fails every comparison, so an ordinary clamp could let it through to the table.
  EXPECT_EQ(SyncStepIndex(std::numeric_limits<double>::quiet_NaN()), 0);
}

// The label says how long a step is, so a slip in the table shows.
TEST(SyncSteps, EveryLabelTellsItsLength) {
  for (const SyncStep& step : kSyncSteps) {
    int count = 0, of = 0;
    char mark = 0;
    // A plain label gives 2 fields and leaves mark at 0; a dotted or triplet one gives 3. "1/4D"
    // would be 1.5 / 4 = 0.375.
    ASSERT_GE(std::sscanf(step.label, "%d/%d %c", &count, &of, &mark), 2);
    const double factor = mark == 'D' ? 1.5 : mark == 'T' ? 2.0 / 3 : 1;
    EXPECT_NEAR(step.beats, factor * count / of, 1e-15) << step.label;
  }
}

TEST(NoDenormals, LastsAsLongAsItsScope) {
  // Volatile, so the product is computed when the test runs and not by the compiler, which knows
  // nothing of the guard.
  volatile float tiny = std::numeric_limits<float>::min();
  {
    const NoDenormals guard;
    EXPECT_EQ(tiny * 0.5f, 0);
  }
  EXPECT_GT(tiny * 0.5f, 0);
}

TEST(Random, RepeatsForASeedAndStaysInRange) {
  Random a(7), b(7), other(8);
  double sum = 0, squares = 0;
  int counts[6] = {};
  for (int i = 0; i < 60000; ++i) {
    const double x = a.Bipolar();
    ASSERT_EQ(x, b.Bipolar());
    ASSERT_TRUE(x >= -1 && x < 1);
    sum += x;
    squares += x * x;
    ++counts[other.Below(6)];
  }
  EXPECT_NEAR(sum / 60000, 0, 0.01);
  // The mean square of even numbers from -1 to 1 is 1/3.
  EXPECT_NEAR(squares / 60000, 1.0 / 3, 0.01);
  // The counts scatter by about 91 around 10000, so 500 is wide enough for any fair generator.
  for (const int count : counts) EXPECT_NEAR(count, 10000, 500);
  EXPECT_EQ(other.Below(0), 0);
}

TEST(SteadyClock, ATestMovesIt) {
  const double before = SteadySeconds();
  {
    TestClock clock(5);
    EXPECT_EQ(SteadySeconds(), 5);
    clock.Advance(0.4);
    EXPECT_DOUBLE_EQ(SteadySeconds(), 5.4);
  }
  EXPECT_GE(SteadySeconds(), before);
}
