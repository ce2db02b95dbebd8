/*
 * Gives the height of an LFO's wave, from -1 to 1, at a position counted in cycles. Nothing is
 * stored between calls, so even the random waves give the same value for the same position and a
 * picture can be redrawn in any order.
 */
#include "blocks/waves/lfo_shape.h"

#include <algorithm>
#include <cmath>

#include "instrument/synth/lfo.h"

namespace blocks {
namespace {

double Hash(double cycle) {
  // The digits behind the point of a large sine serve as a random number fixed by the cycle,
  // spread from 0..1 to -1..1.
  const double x = std::sin(12.9898 * cycle + 78.233) * 43758.5453;
  return 2 * (x - std::floor(x)) - 1;
}

double Plain(int wave, double cycles, const CustomWaveform& drawn) {
  // Rounding down keeps `d` from 0 to 1 before the start as well: -0.25 is cycle -1 at 0.75.
  const double cycle = std::floor(cycles), d = cycles - cycle;
  switch (wave) {
    case LfoSettings::kTriangle:
      return d < 0.5 ? 4 * d - 1 : 3 - 4 * d;
    case LfoSettings::kSawUp:
      return 2 * d - 1;
    case LfoSettings::kSawDown:
      return 1 - 2 * d;
    case LfoSettings::kSquare:
      return d < 0.5 ? 1 : -1;
    case LfoSettings::kExpRampUp:
      return 2 * d * d - 1;
    case LfoSettings::kExpRampDown:
      return 2 * (1 - d) * (1 - d) - 1;
    case LfoSettings::kCustom:
      return std::clamp(drawn.GetSample(d), -1.0, 1.0);
    case LfoSettings::kNoise:
      // Eases from this cycle's value to the next one's, so neighbouring cycles meet without a
      // jump.
      return std::lerp(Hash(cycle), Hash(cycle + 1), (1 - std::cos(M_PI * d)) / 2);
    case LfoSettings::kRandomSquare:
      return Hash(cycle);
    default:
      return std::sin(2 * M_PI * d);
  }
}

// Ramps have a wave of their own for the other way round, and drawn ones are turned point by point.
bool IsTurned(int wave) {
  return wave == LfoSettings::kSine || wave == LfoSettings::kTriangle || wave == LfoSettings::kSquare ||
         wave == LfoSettings::kNoise || wave == LfoSettings::kRandomSquare;
}

}  // namespace

double LfoShape(int wave, double cycles, bool mirrored, const CustomWaveform& drawn) {
  const double value = Plain(wave, cycles, drawn);
  // For ramps and drawn waves `mirrored` changes nothing here.
  return mirrored && IsTurned(wave) ? -value : value;
}

}  // namespace blocks
