#include "editor/keys/computer_keys.h"

#include <gtest/gtest.h>

#include <string>

namespace editor {
namespace {

struct ComputerKeysTest : ::testing::Test {
  std::string played;
  int scaleShift = 0;
  KeyRange range;
  ComputerKeys keys{range,
                    {[this](int note) { return note + scaleShift; },
                     [this](int note, bool on) { played += (on ? "+" : "-") + std::to_string(note) + " "; }}};
};

TEST_F(ComputerKeysTest, AKeyEndsTheNoteThatItStarted) {
  keys.Press({'A'});
  scaleShift = 2;  // another scale meanwhile
  keys.Press({'L'});
  keys.Release('A');
  keys.Press({'X'});  // an octave up: what sounds ends
  keys.Release('L');
  keys.Press({'A'});
  EXPECT_EQ(played, "+48 +64 -48 -64 +62 ");
}

TEST_F(ComputerKeysTest, TwoKeysOnOneNotePlayItOnceAndHoldItBoth) {
  keys.Press({'S'});
  scaleShift = 1;
  keys.Press({'W'});
  keys.Release('S');
  keys.Release('W');
  EXPECT_EQ(played, "+50 -50 ");
}

TEST_F(ComputerKeysTest, TheLowestNoteStaysWhereAllFifteenKeysCanPlay) {
  for (int i = 0; i < 200; ++i) keys.Press({iplug::kVK_RIGHT});
  EXPECT_EQ(range.letters, 113);
  keys.Press({iplug::kVK_UP});
  EXPECT_EQ(range.letters, 96);
  for (int i = 0; i < 200; ++i) keys.Press({iplug::kVK_LEFT});
  EXPECT_EQ(range.letters, 0);
  keys.Press({iplug::kVK_UP});
  EXPECT_EQ(range.letters, 24);
}

}  // namespace
}  // namespace editor
