/*
 * Plays a strip of piano keys and a hold button in a test window, with FakeKeys in place of an
 * instrument. The tests press, slide and lift numbered fingers, then read what was played as text:
 * "+note:velocity " for a start and "-note " for an end. Played() empties that text when it is
 * read, so each check covers only what came after the one before.
 */
#include <gtest/gtest.h>

#include "controls/test_window.h"
#include "editor/fake_keys.h"
#include "editor/keys/bottom_keyboard.h"
#include "editor/keys/computer_keys.h"
#include "editor/keys/hold_control.h"
#include "framework/graphics/menus/popup_menu_control.h"

namespace editor {
namespace {

struct KeyControlsTest : ::testing::Test {
  KeyControlsTest() { host.Open(piano, hold); }
  void Press(float x, float y, uint64_t finger = 0) {
    host.Window().Press(x, y, {.L = true, .touch = finger});
  }
  void Slide(float x, float y, uint64_t finger = 0) {
    host.Window().MoveTo(x, y, {.L = true, .touch = finger});
  }
  void Lift(uint64_t finger = 0) { host.Window().Release({.L = true, .touch = finger}); }
  float MiddleOf(int note) const { return piano->GetKeyRECT(note).MidX(); }

  // The two controls below are built from keys and host, so these must stay declared first.
  FakeKeys keys;
  TestHost host;
  BottomKeyboard* piano = new BottomKeyboard(host, keys, {0, 100, 750, 200});
  HoldControl* hold = new HoldControl(host, keys, {0, 0, 90, 24});
};

TEST_F(KeyControlsTest, TheDepthOfAPressIsItsVelocity) {
  // The strip spans y 100 to 200. Velocity goes from 2 at its top to 127 at 182; 141 is half of
  // that way, 2 + 125 / 2 = 64.5, which gives 65. A press just below the strip still plays.
  const struct {
    float y;
    const char* played;
  } kCases[] = {{100, "+60:2 "}, {141, "+60:65 "}, {182, "+60:127 "}, {199, "+60:127 "}, {204, "+60:127 "}};
  for (const auto& [y, played] : kCases) {
    Press(piano->GetKeyRECT(60).L + 1, y);
    EXPECT_EQ(keys.Played(), played);
    Lift();
    // Throws away the "-60 " of the lift, so the next case starts with empty text.
    keys.Played();
  }
}

TEST_F(KeyControlsTest, FingersAndLettersPlayTheirNotesAndShareOne) {
  Press(MiddleOf(60), 190, 1);
  Press(MiddleOf(64), 190, 2);
  Press(MiddleOf(60), 190, 3);
  EXPECT_EQ(keys.Played(), "+60:127 +64:127 ");
  // Finger 3 still holds 60, so nothing ends yet.
  Lift(1);
  EXPECT_EQ(keys.Played(), "");
  ComputerKeys letters(keys);
  // Puts the letter A on note 60, which then has a finger and a letter holding it.
  keys.range.letters = 60;
  letters.Press({'A'});
  Lift(3);
  Lift(2);
  EXPECT_EQ(keys.Played(), "-64 ");
  letters.Release('A');
  EXPECT_EQ(keys.Played(), "-60 ");
}

TEST_F(KeyControlsTest, AFingerGlidesOverTheKeysAndEndsWhatItStarted) {
  Press(MiddleOf(60), 141);
  Slide(MiddleOf(62), 190);
  // Leaving the strip ends the note and coming back starts it again, with the 65 of the first
  // press and not the 127 that 190 would give.
  Slide(MiddleOf(62), 230);  // well below the keys
  Slide(MiddleOf(62), 190);
  // The lift has to end 62, the note that was started, whatever the key would play by now.
  keys.scaleShift = 1;  // another scale meanwhile
  Lift();
  EXPECT_EQ(keys.Played(), "+60:65 -60 +62:65 -62 +62:65 -62 ");
}

TEST_F(KeyControlsTest, AClickTogglesHoldAndALongPressOpensItsMenu) {
  host.Window().Click(*hold);
  EXPECT_TRUE(keys.mode.holds);
  Press(45, 12);
  host.Window().Advance(0.38);
  EXPECT_FALSE(host.Graphics()->IsMenuOpen());
  host.Window().Advance(0.04);
  EXPECT_TRUE(host.Graphics()->IsMenuOpen());
  // The end of a long press must not count as a click, or hold would be switched off again.
  Lift();
  EXPECT_TRUE(host.Graphics()->IsMenuOpen());
  EXPECT_TRUE(keys.mode.holds);
  host.Window().Key(kVK_ESCAPE);
  Press(45, 12);
  host.Window().Advance(0.42);
  const IRECT item = host.Graphics()->GetPopupMenuControl()->Panels()[0].cells[0].rect;
  Slide(46, 13);
  Slide(item.MidX(), item.MidY());
  Lift();
  EXPECT_TRUE(keys.mode.oneKeyFlip);
  // While a chord is recorded, a click ends the recording and leaves hold as it is.
  keys.mode.recordsChord = true;
  host.Window().Click(*hold);
  EXPECT_FALSE(keys.mode.recordsChord);
  EXPECT_TRUE(keys.mode.holds);
}

}  // namespace
}  // namespace editor
