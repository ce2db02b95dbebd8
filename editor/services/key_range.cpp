/*
 * Moves and resizes the piano's range by octaves and brings the letters back into it after each
 * step. CanShift() and CanResize() hold the limits, and Shift() and Resize() do nothing where
 * these refuse.
 */
#include "editor/services/key_range.h"

#include <algorithm>

namespace editor {

int KeyRange::Octaves() const {
  // Rounded down: 48 to 71 gives 35 / 12, so 2, and 0 to 127 gives 139 / 12, so 11.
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
  // A single octave is narrower than the letters' span. The inner max keeps the limits in order,
  // and the letters then begin at the lowest key.
  letters = std::clamp(letters + way, low, std::max(low, high - kLetterSpan));
}

bool KeyRange::CanResize(int octaves) const {
  const int wanted = Octaves() + (octaves > 0) - (octaves < 0);
  return octaves != 0 && wanted >= 1 && wanted <= kMostOctaves;
}

// At the end that is farther from the letters an octave goes, at the nearer one it comes.
void KeyRange::Resize(int octaves) {
  if (!CanResize(octaves)) return;
  const int wanted = Octaves() + (octaves > 0 ? 1 : -1);
  const int middle = letters + kLetterSpan / 2;
  const bool nearLow = middle - low < high - middle;
  // Eleven octaves are exactly all 128 keys, which is what ShowsAll() tests for.
  if (wanted == kMostOctaves) {
    low = 0;
    high = 127;
  } else if (octaves > 0) {
    const bool down = (nearLow && low >= 12) || high + 12 > 127;
    if (down) low -= 12;
    if (!down) high += 12;
  } else if (ShowsAll()) {
    high = 119;  // the highest octave isn't whole
  } else if (nearLow) {
    high -= 12;
  } else {
    low += 12;
  }
  letters = std::clamp(letters, low, std::max(low, high - kLetterSpan));
}

}  // namespace editor
