/*
 * Checks how a range of keys grows, shrinks and moves by octaves, and how the note under the
 * letter A goes with it. Both ends are included, so 48..59 is one octave.
 */
#include "editor/services/key_range.h"

#include <gtest/gtest.h>

namespace editor {

// GoogleTest finds this by argument-dependent lookup, which doesn't see into the unnamed namespace
// below.
void PrintTo(const KeyRange& r, std::ostream* out) {
  *out << r.low << ".." << r.high << " A=" << r.letters;
}

namespace {

KeyRange Shifted(KeyRange range, int direction) {
  range.Shift(direction);
  return range;
}
KeyRange Resized(KeyRange range, int octaves) {
  range.Resize(octaves);
  return range;
}

TEST(KeyRange, KeepsTheLettersInSightWhenItGetsSmaller) {
  // 0..127 is ten octaves and 8 keys, so the first step down drops just those 8.
  EXPECT_EQ(Resized({0, 127, 48}, -1), (KeyRange{0, 119, 48}));
  EXPECT_EQ(Resized({0, 119, 48}, 1), (KeyRange{0, 127, 48}));
  EXPECT_EQ(Resized({48, 59, 48}, 1), (KeyRange{48, 71, 48}));
  EXPECT_EQ(Resized({48, 71, 60}, -1), (KeyRange{60, 71, 60}));
  KeyRange range;
  while (range.CanResize(-1)) range.Resize(-1);
  EXPECT_EQ(range, (KeyRange{48, 59, 48}));
  EXPECT_FALSE((KeyRange{48, 59, 48}.CanResize(-1)));
  EXPECT_FALSE((KeyRange{0, 127, 48}.CanResize(1)));
}

TEST(KeyRange, MovesByOctavesAndTakesTheLettersAlong) {
  EXPECT_EQ(Shifted({0, 127, 48}, 1), (KeyRange{0, 127, 60}));  // nowhere to go, but for the letters
  EXPECT_FALSE((KeyRange{0, 127, 108}.CanShift(1)));
  // A whole octave would lead to 117, but the letters stop at 113.
  EXPECT_EQ(Shifted({0, 127, 105}, 1), (KeyRange{0, 127, 113}));
  EXPECT_FALSE((KeyRange{96, 119, 96}.CanShift(1)));
  EXPECT_EQ(Shifted({96, 119, 105}, -1), (KeyRange{84, 107, 93}));
}

}  // namespace
}  // namespace editor
