/*
 * Writes an envelope a row at a time, keeping stage and value in the Envelope between calls. An
 * attack that ends within the row leaves the other frames to the decay, while a decay that settles
 * changes to sustain only with the next call.
 */
#include "instrument/synth/voice/envelope_row.h"

#include <cmath>

namespace {

// Goes through the bits of the exponent, squaring the base each time: for 5, binary 101, it
// multiplies the first and the fourth power.
double Power(double base, int exponent) {
  double result = 1;
  for (; exponent; exponent >>= 1, base *= base) {
    if (exponent & 1) result *= base;
  }
  return result;
}

// Gives the frames until the attack is complete, or n.
int Attack(Envelope& env, double step, float* out, int n) {
  // The 1e-6 keeps a rounding error from adding a frame: from 0 in steps of 0.25 it takes 4.
  const double left = std::ceil((1 - env.mValue) / step - 1e-6);
  const int frames = left < n ? std::max(1, static_cast<int>(left)) : n;
  Rows().Line(out, env.mValue, step, frames);
  env.mValue += frames * step;
  if (left <= n) {
    // Set to exactly 1, so that the decay doesn't inherit the rounding of the steps.
    env.mValue = out[frames - 1] = 1;
    env.mStage = Envelope::kDecay;
  }
  return frames;
}

}  // namespace

EnvelopeRates::EnvelopeRates(double attackMs, double decayMs, double releaseMs, double sampleRate) {
  const auto limited = [](double ms) { return std::clamp(ms, Envelope::kMinTimeMs, Envelope::kMaxTimeMs); };
  attackStep = Envelope::AttackStep(limited(attackMs), sampleRate);
  decayPart = Envelope::FallingPart(limited(decayMs), sampleRate);
  releasePart = Envelope::FallingPart(limited(releaseMs), sampleRate);
}

ModValue NextEnvelope(Envelope& env, const EnvelopeRates& rates, const ModValue& sustain, Row& row, int n) {
  const auto whole = [&](const ModValue& c) {
    // Keeps the last frame's value, so n must be at least 1.
    env.mResult = c.At(n - 1);
    return c;
  };
  const RowMath& math = Rows();
  int i = 0;
  if (env.mStage == Envelope::kAttack) i = Attack(env, rates.attackStep, row, n);
  if (i == n) return whole({0, row});

  float* out = row.v + i;
  const int rest = n - i;
  switch (env.mStage) {
    case Envelope::kDecay: {
      const double keep = 1 - rates.decayPart;
      if (sustain.row) {
        math.Fall(out, 0, env.mValue, keep, rest);
        math.FallTo(out, sustain.row + i, rest);
      } else {
        // mValue runs from 1 towards 0 whatever the sustain is: at 0.5, a sustain of 0.6 gives 0.6
        // + 0.5 * 0.4 = 0.8.
        math.Fall(out, sustain.value, env.mValue * (1 - sustain.value), keep, rest);
      }
      env.mValue *= Power(keep, rest);
      if (env.mValue < Envelope::kSettled) env.mStage = Envelope::kSustain;
      return whole({0, row});
    }
    case Envelope::kSustain:
      // An attack leads to the decay, so i is 0 here and the sustain can stand for the whole row.
      return whole(sustain);
    case Envelope::kRelease: {
      const double keep = 1 - rates.releasePart;
      math.Fall(out, 0, env.mValue * env.mReleaseLevel, keep, rest);
      env.mValue *= Power(keep, rest);
      return whole({0, row});
    }
    default:
      return whole({0});
  }
}
