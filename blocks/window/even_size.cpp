/*
 * Finds window lengths whose pixels are even at a scale, trying one unit after another and
 * settling for an even number of units when none is in reach.
 */
#include "blocks/window/even_size.h"

#include <algorithm>
#include <cmath>

namespace blocks {
namespace {

constexpr int kReach = 20;

bool ComesOutEven(int units, float scale) {
  const float pixels = static_cast<float>(units) * scale, whole = std::round(pixels);
  // At 0.5, 1003 units (501.5) and 1002 (501) fail, and 1000 (500) passes. The tolerance absorbs
  // float errors.
  return std::fabs(pixels - whole) <= 0.01f && std::lround(whole) % 2 == 0;
}

}  // namespace

int EvenSizeBelow(int units, float scale) {
  for (int size = units; size >= units - kReach; --size) {
    if (ComesOutEven(size, scale)) return size;
  }
  return units - units % 2;
}

int EvenSizeWithin(int screen, int units, float scale, float screenScale) {
  const int most = static_cast<int>(static_cast<float>(screen) / (scale * screenScale));
  return EvenSizeBelow(screen > 0 ? std::min(units, most) : units, scale);
}

int EvenSizeNear(int units, float scale) {
  for (int way = 0; way <= kReach; ++way) {
    if (ComesOutEven(units + way, scale)) return units + way;
    // The longer one is tried first, so it wins a tie.
    if (ComesOutEven(units - way, scale)) return units - way;
  }
  return units + units % 2;
}

}  // namespace blocks
