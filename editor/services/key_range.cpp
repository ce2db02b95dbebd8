#include "editor/services/key_range.h"

#include <algorithm>
#include <cmath>

namespace editor {

int KeyRange::Octaves() const {
  return std::clamp((high - low + 12) / 12, 1, kMostOctaves);
}

bool KeyRange::CanShift(int direction) const {
  if (direction == 0) return false;
  if (ShowsAll()) return direction < 0 ? letters > 0 : letters < 108;
  return direction < 0 ? low >= 12 : high + 12 <= 127;
}

void KeyRange::Shift(int direction) {
  if (!CanShift(direction)) return;
  const int way = direction < 0 ? -12 : 12;
  if (!ShowsAll()) {
    low += way;
    high += way;
  }
  letters = std::clamp(letters + way, low, std::max(low, high - kLetterSpan));
}

bool KeyRange::CanResize(int octaves) const {
  const int wanted = Octaves() + (octaves > 0) - (octaves < 0);
  return octaves != 0 && wanted >= 1 && wanted <= kMostOctaves;
}

void KeyRange::Resize(int octaves) {
  if (!CanResize(octaves)) return;
  const int wanted = Octaves() + (octaves > 0 ? 1 : -1), keys = wanted == kMostOctaves ? 128 : 12 * wanted;
  const double start = (low + high - (keys - 1)) / 2.0;
  const int nearest = 12 * std::max(static_cast<int>(std::lround(start / 12)), 0);
  low = std::min(nearest, 128 - keys) / 12 * 12;
  high = low + keys - 1;
  letters = std::clamp(letters, low, std::max(low, high - kLetterSpan));
}

}  // namespace editor
