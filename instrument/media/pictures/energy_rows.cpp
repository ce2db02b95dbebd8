/*
 * The arithmetic behind the energy field, on rows of floats and several lanes at a time. Blend
 * samples the picture, Tint turns and brightens the colours, Foreground measures them against the
 * background, and Energy makes loudness of the result; smoothing, level curve and painting are
 * functions of their own. SetBackground has to come before Foreground. The loops store whole
 * lanes, so output rows need room up to the next multiple of kLanes after n, and inputs must be
 * readable as far.
 */
#include "instrument/media/pictures/energy_rows.h"

#include <algorithm>
#include <cmath>

#include "support/dsp/lanes.h"

namespace {

// For x from 0 to 1.
LANES_INLINE Floats Power(Floats x, float exponent) {
  // Exact, and spares the logarithm.
  if (exponent == 1) return x;
  // x = m * 2^e with m from 0.7 to 1.4
  const Ints shifted = Bits(x) - 0x3f3504f3;
  // The shift rounds down, also below zero. For x = 0.5 it gives e = -1 and m = 1, so the
  // logarithm is -1 and an exponent of 2 yields 0.25.
  const Floats e = ToFloats(shifted >> 23);
  const Floats m = FromBits((shifted & 0x7fffff) + 0x3f3504f3);
  // z stays within about 0.17 of zero, which is why so short a polynomial is enough for the
  // logarithm of m.
  const Floats z = (m - 1) / (m + 1), u = z * z;
  Floats log = 0.3205989f * u + 0.4121986f;
  log = log * u + 0.5770780f;
  log = log * u + 0.9617967f;
  log = (log * u + 2.8853901f) * z + e;
  // Zero has no logarithm, so its result is put in here.
  return Select(x > 0, Pow2(exponent * log), All(0));
}

LANES_INLINE Floats Clamp(Floats x, float low = 0, float high = 1) {
  return Min(Max(x, All(low)), All(high));
}
LANES_INLINE Floats Curve(const LevelCurve& curve, Floats x) {
  // What lies below the floor becomes 0 and the rest is stretched back to 0 to 1: with a floor of
  // 0.018, 0.509 becomes 0.5 before the exponent.
  return Power(Max((x - curve.floor) / std::max(1 - curve.floor, 1e-5f), All(0)), curve.exponent);
}
LANES_INLINE Floats Smoothstep(Floats x) {
  // Expects 0 to 1. It is flat at both ends, so transitions made with it have no kinks.
  return x * x * (3 - 2 * x);
}
LANES_INLINE Floats Brightness(const Floats* colour) {
  return 0.2126f * colour[0] + 0.7152f * colour[1] + 0.0722f * colour[2];
}
// Of two colours, from their differences by channel.
LANES_INLINE Floats Distance(const Floats* d) {
  const Floats largest = Max(Max(Abs(d[0]), Abs(d[1])), Abs(d[2]));
  // Black and white are 1 apart. A difference of 1 in a single channel gives 0.6 + 0.4 * 0.577,
  // about 0.83.
  return 0.6f * largest + 0.4f * Sqrt((d[0] * d[0] + d[1] * d[1] + d[2] * d[2]) / 3);
}

LANES_INLINE Ints LoadPixels(const uint32_t* from) {
  Ints result;
  __builtin_memcpy(&result, from, sizeof result);
  return result;
}

}  // namespace

LevelCurve LevelCurve::For(float contrast, float exponent) {
  // Contrast up to 1 counts as no excess. At 3 the excess is 2, the floor 0.074 and the factor for
  // the exponent 1.36.
  const float excess = std::max(std::max(contrast, 0.2f) - 1, 0.0f);
  return {std::min(0.018f + 0.028f * excess, 0.22f), (1 + 0.18f * excess) * exponent};
}

void ApplyLevelCurve(const LevelCurve& curve, const float* from, float peak, float scale, float* row, int n) {
  // The peak must be above 0. Source and target may be the same row, since each value depends on
  // itself alone.
  for (int i = 0; i < n; i += kLanes) Store(row + i, Curve(curve, Clamp(Load(from + i) / peak)) * scale);
}

// One step of exposure doubles the light, and hue is kept in sixths of a turn. Depth stays above 0
// because Energy divides by a value derived from it.
CellMath::CellMath(const ImageSampleParameters& settings)
    : mFilled(settings.interpretation == 1),
      mNegative(settings.negativeGamma),
      mGain(std::exp2(settings.exposureEV)),
      mHue(settings.hueDegrees / 60),
      mContrast(settings.contrast),
      mExcess(std::max(std::max(settings.contrast, 0.2f) - 1, 0.0f)),
      mDepth(std::max(settings.depth, 0.125f)) {}

void CellMath::SetBackground(const float colour[3]) {
  for (int c = 0; c < 3; ++c) {
    mBackground[c] = colour[c];
    // Gets the same contrast as the cells in Foreground, so that both can be compared.
    mAdjusted[c] = std::clamp((colour[c] - 0.5f) * mContrast + 0.5f, 0.0f, 1.0f);
  }
}

void CellMath::Blend(const CellCorners& corners, const Colours& colours, int n) {
  float* const rows[] = {colours.red, colours.green, colours.blue};
  for (int i = 0; i < n; i += kLanes) {
    const Ints a = LoadPixels(corners.aboveLeft + i), b = LoadPixels(corners.aboveRight + i);
    const Ints c = LoadPixels(corners.belowLeft + i), d = LoadPixels(corners.belowRight + i);
    const Floats right = Load(corners.right + i);
    for (int channel = 0; channel < 3; ++channel) {
      const auto value = [=](Ints pixel) { return ToFloats(pixel >> (8 * channel) & 255) / 255; };
      // Across first, then down: 0 and 1 above with right = 0.25 give 0.25; with 1 below and below
      // = 0.5 the cell is 0.625. The alpha byte isn't read.
      const Floats above = value(a) + (value(b) - value(a)) * right;
      const Floats below = value(c) + (value(d) - value(c)) * right;
      Store(rows[channel] + i, above + (below - above) * corners.below);
    }
  }
}

void CellMath::Tint(const Colours& colours, int n) const {
  for (int i = 0; i < n; i += kLanes) {
    Floats colour[] = {Load(colours.red + i), Load(colours.green + i), Load(colours.blue + i)};
    if (mHue != 0) {
      const auto [r, g, b] = colour;
      const Floats most = Max(Max(r, g), b), spread = most - Min(Min(r, g), b);
      // In sixths of a turn from red.
      const Floats hue =
          Select(r == most, (g - b) / spread, Select(g == most, (b - r) / spread + 2, (r - g) / spread + 4));
      // The 6 keeps the number from going negative for turns of up to a full circle backwards, as
      // Truncate rounds towards zero.
      const Floats turned = Select(spread > 1e-8f, hue, All(0)) + mHue + 6;
      for (int c = 0; c < 3; ++c) {
        // Pure red turned by 2 sixths: turned is 8, the places are 13, 11 and 9, k is 1, 5 and 3,
        // and the colour becomes 0, 1, 0, which is green.
        const Floats place = turned + static_cast<float>(5 - 2 * c);
        const Floats k = place - 6 * ToFloats(Truncate(place / 6));
        colour[c] = most - spread * Clamp(Min(k, 4 - k));
      }
    }
    Store(colours.red + i, Clamp(colour[0] * mGain));
    Store(colours.green + i, Clamp(colour[1] * mGain));
    Store(colours.blue + i, Clamp(colour[2] * mGain));
  }
}

void CellMath::Foreground(const Colours& tinted, float* base, int n) const {
  // Without excess, a distance up to 0.022 counts as background and one from 0.062 counts in full,
  // with a smooth passage between.
  const float nearness = std::min(0.022f + 0.014f * mExcess, 0.11f);
  const float nearnessWidth = std::max(1.25f * nearness, 0.04f);
  const float threshold = std::min(0.045f + 0.035f * mExcess, 0.28f);
  const float room = std::max(1 - threshold, 1e-5f);
  float strongest[3];
  // The furthest a channel can get from the background: 0.75 if that is 0.25. Dividing by it lets
  // strength reach 1 on any background.
  for (int c = 0; c < 3; ++c) strongest[c] = std::max({mAdjusted[c], 1 - mAdjusted[c], 0.5f});
  const Floats behind[] = {All(mAdjusted[0]), All(mAdjusted[1]), All(mAdjusted[2])};
  const Floats backgroundLight = Clamp(Brightness(behind));
  for (int i = 0; i < n; i += kLanes) {
    Floats colour[] = {Load(tinted.red + i), Load(tinted.green + i), Load(tinted.blue + i)};
    Floats difference[3];
    for (int c = 0; c < 3; ++c) difference[c] = colour[c] - mBackground[c];
    // What nearly is the background becomes it.
    const Floats apart = Smoothstep(Clamp((Distance(difference) - nearness) / nearnessWidth));
    for (int c = 0; c < 3; ++c) {
      colour[c] = Clamp((mBackground[c] + difference[c] * apart - 0.5f) * mContrast + 0.5f);
      difference[c] = (colour[c] - behind[c]) / strongest[c];
    }
    const Floats strength = Min(Distance(difference), All(1));
    const Floats foreground = Power(Clamp((strength - threshold) / room), 1 + 0.2f * mExcess);
    if (mFilled) {
      Store(base + i, foreground);
    } else {
      const Floats light = Clamp(Brightness(colour));
      // Faint places take on the background's light, so they make no edges; from a foreground of a
      // third the cell's own light counts in full.
      Store(base + i, backgroundLight + (light - backgroundLight) * Smoothstep(Clamp(3 * foreground)));
    }
  }
}

void CellMath::Energy(const float* above, const float* at, const float* below, float* energy, int n) const {
  const float negativeFloor = std::min(0.02f + 0.03f * mExcess, 0.25f);
  const float edgeFloor = std::min(0.035f + 0.048f * mExcess, 0.38f);
  const float depth = 0.65f * mDepth;
  // The largest value the edge formula below can reach. Dividing by it makes the strongest edge 1
  // at any depth.
  const float most = depth / std::sqrt(depth * depth + 1);
  for (int i = 0; i < n; i += kLanes) {
    Floats e;
    if (mFilled) {
      // Depth 1 leaves the value as it is; at depth 2, 0.5 becomes 0.75.
      e = Clamp(1 - Power(1 - Power(Clamp(Load(at + i)), 1 + 0.25f * mExcess), mDepth));
    } else {
      const auto across = [=](const float* row) { return Load(row + i + 1) - Load(row + i - 1); };
      const auto sum = [=](const float* row) {
        return Load(row + i - 1) + 2 * Load(row + i) + Load(row + i + 1);
      };
      // Slopes from the eight neighbours, the nearest weighted double. A sharp upright step from 0
      // to 1 gives x = 4, and the factor 0.25 makes that 1.
      const Floats x = across(above) + 2 * across(at) + across(below), y = sum(below) - sum(above);
      const Floats edge = Clamp(0.25f * Sqrt(x * x + y * y));
      const Floats u = depth * Power(Max((edge - edgeFloor) / std::max(1 - edgeFloor, 1e-5f), All(0)),
                                     1.15f + 0.35f * mExcess);
      e = Clamp(u / Sqrt(u * u + 1) / most);
    }
    // Turned round before the floor is taken off: silence becomes 1, and what was nearly loudest
    // becomes 0.
    if (mNegative) e = Clamp((1 - e - negativeFloor) / std::max(1 - negativeFloor, 1e-5f));
    Store(energy + i, e);
  }
}

// The output must not be the input: the value to the left would already be smoothed.
void SmoothAcross(const float* row, float* out, int n) {
  for (int i = 0; i < n; i += kLanes)
    Store(out + i, (Load(row + i - 1) + 2 * Load(row + i) + Load(row + i + 1)) * 0.25f);
}

float SmoothDown(const float* above, const float* at, const float* below, float* out, int n) {
  Floats most = All(0);
  int i = 0;
  for (; i < n; i += kLanes) {
    const Floats mean = (Load(above + i) + 2 * Load(at + i) + Load(below + i)) * 0.25f;
    Store(out + i, mean);
    // A last group that isn't full also holds places beyond the row, which must not count towards
    // the maximum. The loop at the end adds its real columns one by one.
    if (i + kLanes <= n) most = Max(most, mean);
  }
  float result = 0;
  for (int k = 0; k < kLanes; ++k) result = std::max(result, most[k]);
  for (i = n / kLanes * kLanes; i < n; ++i) result = std::max(result, out[i]);
  return result;
}

void Paint(const float* values, uint32_t* pixels, int n) {
  for (int i = 0; i < n; i += kLanes) {
    const Floats v = Load(values + i);
    const auto byte = [](Floats x) { return Truncate(Clamp(x) * 255); };
    // Runs from dark blue at 0 to white at 1. Red is full from about 0.59, green from about 0.92
    // and blue at 1.
    const Ints pixel = byte(1.7f * v) | byte(1.2f * v - 0.1f) << 8 | byte(0.75f * v + 0.25f) << 16 |
                       AllInts(static_cast<int>(0xFF000000));
    __builtin_memcpy(pixels + i, &pixel, sizeof pixel);
  }
}
