#include "editor/keys/computer_keys.h"

#include <gtest/gtest.h>

#include "editor/fake_keys.h"

namespace editor {
namespace {

struct ComputerKeysTest : ::testing::Test {
  FakeKeys keys;
  ComputerKeys letters{keys};
};

TEST_F(ComputerKeysTest, AKeyEndsTheNoteThatItStarted) {
  letters.Press({'A'});
  keys.scaleShift = 2;  // another scale meanwhile
  letters.Press({'L'});
  letters.Release('A');
  letters.Press({'X'});  // an octave up: what sounds ends
  letters.Release('L');
  letters.Press({'A'});
  EXPECT_EQ(keys.played, "+48:127 +64:127 -48 -64 +62:127 ");
}

// On a French keyboard Q is printed where A lies on others, and a Dvorak one has a comma for W.
TEST_F(ComputerKeysTest, KeysPlayByTheirPlaces) {
  letters.Press({.VK = 'Q', .place = 'A'});
  letters.Press({.VK = 0, .utf8 = ",", .place = 'W'});
  letters.Press({.VK = 'S', .place = 0});  // beside the letters
  EXPECT_EQ(keys.Played(), "+48:127 +49:127 ");
  letters.Press({.VK = iplug::kVK_UP, .place = 0});
  EXPECT_EQ(keys.range.letters, 60);
}

TEST_F(ComputerKeysTest, TwoKeysOnOneNotePlayItOnceAndHoldItBoth) {
  letters.Press({'S'});
  keys.scaleShift = 1;
  letters.Press({'W'});
  letters.Release('S');
  EXPECT_EQ(keys.Played(), "+50:127 ");
  letters.Release('W');
  EXPECT_EQ(keys.Played(), "-50 ");
}

TEST_F(ComputerKeysTest, TheLowestNoteStaysWhereAllFifteenKeysCanPlay) {
  for (int i = 0; i < 200; ++i) letters.Press({iplug::kVK_RIGHT});
  EXPECT_EQ(keys.range.letters, 113);
  letters.Press({iplug::kVK_UP});
  EXPECT_EQ(keys.range.letters, 96);
  for (int i = 0; i < 200; ++i) letters.Press({iplug::kVK_LEFT});
  EXPECT_EQ(keys.range.letters, 0);
  letters.Press({iplug::kVK_UP});
  EXPECT_EQ(keys.range.letters, 24);
}

}  // namespace
}  // namespace editor
