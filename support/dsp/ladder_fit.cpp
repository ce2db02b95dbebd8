/*
 * Works out corrections that let the ladder, run at another step rate, ring at the same pitch and
 * with the same loop gain as at kSteps. Fit finds them at a few tunings and lays polynomials
 * through them; FitLadder keeps the results for up to 16 rates, shared between threads without
 * locks.
 */
#include "support/dsp/ladder_fit.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;

// What the ladder's loop does to a sine of `turn` radians a step: four stages, smoothed feedback, one step's
// delay.
struct Loop {
  double phase, gain;

  Loop(double tuning, double turn) {
    const double b = 1.8 * tuning - 0.8 * tuning * tuning, keep = std::min(0.4, tuning + 0.05);
    const double cosine = std::cos(turn), sine = std::sin(turn), pole = 1 - 2 * b;
    const double x = 1 - pole * cosine, y = pole * sine, u = 1 - keep * cosine, v = keep * sine;
    const double stage = 2 * b * std::cos(turn / 2) / std::hypot(x, y);
    // The angles are added up rather than taken from one product, so the phase can pass -pi
    // without a jump, as the searches in Fit require.
    phase = 4 * (-turn / 2 - std::atan2(y, x)) - std::atan2(v, u) - turn;
    gain = stage * stage * stage * stage * (1 - keep) / std::hypot(u, v);
  }
};

template <class F>
double WhereItTurnsPositive(double low, double high, const F& rising) {
  // Each round halves the range, so 24 of them narrow it some 16 million times. Without a change
  // of sign, the result ends up at one of the limits.
  for (int i = 0; i < 24; ++i) {
    const double middle = (low + high) / 2;
    (rising(middle) < 0 ? low : high) = middle;
  }
  return low;
}

// Newton's polynomial through these points, in powers of x.
void PowersThrough(const double* x, std::array<double, LadderFit::kTerms> y, float* powers) {
  constexpr int n = LadderFit::kTerms;
  for (int order = 1; order < n; ++order) {
    // Runs downwards so that y[i - 1] still holds the difference of the order before.
    for (int i = n - 1; i >= order; --i) y[i] = (y[i] - y[i - 1]) / (x[i] - x[i - order]);
  }
  double sum[n] = {y[n - 1]};
  for (int i = n - 2; i >= 0; --i) {
    for (int k = n - 1; k > 0; --k) sum[k] = sum[k - 1] - x[i] * sum[k];
    sum[0] = y[i] - x[i] * sum[0];
  }
  std::copy_n(sum, n, powers);
}

LadderFit Fit(double stepsPerSecond) {
  constexpr int n = LadderFit::kTerms;
  const double ratio = LadderFit::kSteps / stepsPerSecond;
  double place[n];
  std::array<double, n> steps, feedbacks;
  for (int i = 0; i < n; ++i) {
    // Chebyshev points between 0 and 1 lie closer together near the ends, which keeps the
    // polynomial from swinging there.
    place[i] = 0.5 - 0.5 * std::cos(kPi * (i + 0.5) / n);
    const double tuning = 1.776 * place[i] * LadderFit::kHighest / LadderFit::kSteps;
    // The loop rings where its phase reaches -pi. The limit keeps `here` at 3.1 or below: at half
    // the rate, `ratio` is 2 and `turn` stops at 1.55.
    const double turn = WhereItTurnsPositive(1e-6, std::min(3.1, 3.1 / ratio),
                                             [&](double turn) { return -kPi - Loop(tuning, turn).phase; });
    const double here = turn * ratio, plain = tuning * ratio;
    // The same pitch is a larger or smaller turn per step at the other rate; this finds the tuning
    // that rings there.
    const double tuned = WhereItTurnsPositive(plain / 2, std::min(1.5 * plain, 1.1),
                                              [&](double t) { return Loop(t, here).phase + kPi; });
    steps[i] = tuned / plain;
    feedbacks[i] = Loop(tuning, turn).gain / Loop(tuned, here).gain;
  }
  LadderFit fit;
  PowersThrough(place, steps, fit.step);
  PowersThrough(place, feedbacks, fit.feedback);
  return fit;
}

struct Known {
  enum State { kFree, kTaken, kReady };
  std::atomic<int> state = kFree;
  float steps = 0;
  LadderFit fit;
};
std::array<Known, 16> gKnown;

}  // namespace

LadderFit FitLadder(float stepsPerSecond) {
  // Written as a negation so that NaN gets the default fit too.
  if (stepsPerSecond == LadderFit::kSteps || !(stepsPerSecond > 1000)) return {};
  for (Known& known : gKnown) {
    int state = known.state.load(std::memory_order_acquire);
    if (state == Known::kReady && known.steps == stepsPerSecond) return known.fit;
    // Only one thread can take a free slot. Whoever loses goes on to the next instead of waiting,
    // so a rate may be worked out and stored twice.
    if (state != Known::kFree || !known.state.compare_exchange_strong(state, Known::kTaken)) continue;
    known.fit = Fit(stepsPerSecond);
    known.steps = stepsPerSecond;
    // Published last: a thread that sees kReady also sees the finished fit and its rate.
    known.state.store(Known::kReady, std::memory_order_release);
    return known.fit;
  }
  // With every slot in use, the fit is worked out anew on each call.
  return Fit(stepsPerSecond);
}
