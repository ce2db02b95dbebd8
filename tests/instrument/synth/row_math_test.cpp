/*
 * Holds the row functions of the baseline and the AVX2 table against plain formulas that take one
 * frame at a time. The suite runs each test once per table, which the fixture picks by the
 * parameter. Its inputs come from a fixed seed, so both tables get the same numbers. Most
 * functions work in place, so tests copy `a` to `out` first and keep `a` for the reference.
 */
#include "instrument/synth/row_math.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "support/dsp/cpu.h"
#include "support/random.h"

namespace {

constexpr int kFrames = 128;

class RowMathTest : public testing::TestWithParam<bool> {
 protected:
  RowMathTest() : rows(GetParam() ? kRowsAvx2 : kRowsBaseline) {
    // Only noted here; SetUp does the skipping, so the test body never runs instructions that the
    // processor lacks.
    if (GetParam() && !HasAvx2()) skip = true;
    for (int i = 0; i < kFrames; ++i) {
      a[i] = static_cast<float>(random.Bipolar());
      b[i] = static_cast<float>(random.Uniform());
    }
  }
  void SetUp() override {
    if (skip) GTEST_SKIP() << "needs AVX2";
  }
  const RowMath& rows;
  bool skip = false;
  Random random{1};
  alignas(32) float a[kFrames], b[kFrames], out[kFrames];
};

// What follows from the frame before must not show that eight of them were worked out together.
TEST_P(RowMathTest, RowsEqualOneFrameAfterTheOther) {
  // Below one group of eight, exactly one, seven groups with five frames left over, and whole
  // groups only.
  for (const int n : {1, 7, 8, 61, 128}) {
    std::copy_n(a, kFrames, out);
    float y = 0.5f;
    const float smoothed = rows.Smooth(out, y, 0.93f, n);
    for (int i = 0; i < n; ++i) {
      y += (a[i] - y) * 0.07f;
      ASSERT_NEAR(out[i], y, 2e-6) << i;
    }
    EXPECT_EQ(smoothed, out[n - 1]);

    // Turns in the middle of a group, then long ways up and down.
    std::copy_n(a, kFrames, out);
    for (int i = 40; i < kFrames; ++i) out[i] = i < 80 ? 1.f : 0.f;
    // Follow overwrites its input, so the reference needs a copy.
    float target[kFrames];
    std::copy_n(out, kFrames, target);
    y = 0.5f;
    rows.Follow(out, y, 0.5f, 0.15f, n);
    for (int i = 0; i < n; ++i) {
      y += (target[i] - y) * (target[i] >= y ? 0.5f : 0.15f);
      ASSERT_NEAR(out[i], y, 2e-6) << i;
    }

    std::copy_n(a, kFrames, out);
    // The memory holds the last input and the last output of the row before, here 0.2 and -0.3.
    float memory[2] = {0.2f, -0.3f}, x1 = 0.2f;
    y = -0.3f;
    rows.BlockDC(out, memory, 0.996f, n);
    for (int i = 0; i < n; ++i) {
      y = a[i] - x1 + 0.996f * y;
      x1 = a[i];
      ASSERT_NEAR(out[i], y, 5e-6) << i;
    }
    EXPECT_EQ(memory[0], a[n - 1]);

    rows.Fall(out, 0.1f, 0.8, 0.9999, n);
    // The first frame has already taken one step, so frame n - 1 has taken n.
    EXPECT_NEAR(out[n - 1], 0.1 + 0.8 * std::pow(0.9999, n), 1e-6);
    rows.Line(out, 0.1, 0.001, n);
    EXPECT_NEAR(out[n - 1], 0.1 + 0.001 * n, 1e-6);
  }
}

TEST_P(RowMathTest, SumsNeverReachBeyondTheirFrames) {
  for (const int n : {1, 3, 8, 13}) {
    std::fill_n(out, kFrames, 1.f);
    rows.Add(out, a, n);
    rows.AddScaled(out, a, 2, n);
    rows.AddProduct(out, a, b, 3, n);
    // The three calls add a, 2a and 3ab to the 1 that was there. The frame behind the last must
    // still be 1.
    EXPECT_NEAR(out[n - 1], 1 + a[n - 1] * (3 + 3 * b[n - 1]), 1e-5);
    EXPECT_EQ(out[n], 1);
  }
}

TEST_P(RowMathTest, APeakTellsOfAnyFrameThatIsNoNumber) {
  // Frames 0 and 5 lie in the group of eight, 12 in the five left over. A plain maximum can lose a
  // NaN, since each comparison with it is false.
  for (const int bad : {0, 5, 12}) {
    std::copy_n(a, kFrames, out);
    out[9] = -3;
    EXPECT_EQ(rows.Peak(out, 13), 3);
    out[bad] = std::nanf("");
    EXPECT_TRUE(std::isnan(rows.Peak(out, 13))) << bad;
  }
}

INSTANTIATE_TEST_SUITE_P(, RowMathTest, testing::Bool(),
                         [](const auto& info) { return std::string(info.param ? "Avx2" : "Baseline"); });

}  // namespace
