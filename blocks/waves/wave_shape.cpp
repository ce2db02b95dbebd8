/*
 * Computes the values of one wave cycle for the display, either directly for drawn and random
 * waves or by filling a row with phases that ShapePhases then turns into values in place.
 */
#include "blocks/waves/wave_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace blocks {
namespace {

constexpr int kNoiseSteps = 60, kRandomSquares = 12;

// The same picture every time.
float Hash(int step) {
  // Unsigned multiplication wraps around by definition. The last step maps the 32 bits to -1 to 1.
  uint32_t x = static_cast<uint32_t>(step + 1) * 2654435761u;
  x ^= x >> 16;
  return static_cast<float>(x * 0x1p-31 - 1);
}

}  // namespace

std::vector<float> WaveShape(Wave wave, double pulseWidth, int count, const CustomWaveform* drawn) {
  constexpr size_t kAtOnce = 16;  // kernels work on whole groups
  const auto size = static_cast<size_t>(std::max(count, 1));
  // Rounded up to whole groups: 100 places take 112 values, and the surplus is cut off at the end.
  std::vector<float> row((size + kAtOnce - 1) / kAtOnce * kAtOnce);
  // Keeps both divisions below away from zero.
  const double width = std::clamp(pulseWidth, 0.01, 0.99);
  for (size_t i = 0; i < row.size(); ++i) {
    const double place = (static_cast<double>(i) + 0.5) / static_cast<double>(size);
    // With a width of 0.25, place 0.25 gets phase 0.5 and place 0.625 gets 0.75. The random waves
    // use the place itself, so the width doesn't bend them.
    const double phase = place < width ? 0.5 * place / width : 0.5 + 0.5 * (place - width) / (1 - width);
    const auto step = [place](int steps) { return static_cast<int>(place * steps); };
    switch (wave) {
      case Wave::kCustom:
        row[i] = drawn ? static_cast<float>(std::clamp(drawn->GetSample(phase), -1.0, 1.0)) : 0;
        break;
      case Wave::kNoise:
        row[i] = std::lerp(Hash(step(kNoiseSteps)), Hash(step(kNoiseSteps) + 1),
                           static_cast<float>(place * kNoiseSteps - step(kNoiseSteps)));
        break;
      case Wave::kRandomSquare:
        row[i] = Hash(step(kRandomSquares)) < 0 ? -1.f : 1.f;
        break;
      default:
        row[i] = static_cast<float>(phase);
    }
  }
  // Relies on the order of the Wave values.
  if (wave <= Wave::kExpRampDown) ShapePhases(wave, row.data(), static_cast<int>(row.size()));
  row.resize(size);
  return row;
}

}  // namespace blocks
