/*
 * Tests what stands around the canvas: strips that take height from it, the pitch and mod wheels
 * with their card, and the lanes of a key split above the keyboard. Most tests click or pull in
 * the window and then compare rectangles, visibility or parameter values. The wheels go the other
 * way, from MIDI through the sound to the screen, so there the sound has to run before the window.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "framework/graphics/controls/keyboard_control.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

using namespace iplug::igraphics;

// The tag must belong to a control, as the pointer is followed without a look.
IControl& Control(OpenVelmora& open, int tag) {
  return *open.Graphics().GetControlWithTag(tag);
}
float CanvasHeight(OpenVelmora& open) {
  return Control(open, blocks::BlockTag::kCanvas).GetRECT().H();
}

TEST(Strips, WhatTheKeysHaveNoRoomForStandsInAStripThatTakesRoomFromTheCanvas) {
  OpenVelmora open({1200, 900, 1, "resources"});
  const float before = CanvasHeight(open);
  open.Window().Click(Control(open, Tag::kMoreLinks));
  open.Window().Advance(0.1);
  // The strip costs the canvas exactly 38 pixels, and closing it must give all of them back.
  EXPECT_EQ(CanvasHeight(open), before - 38);
  int shown = 0;
  // Counts the visible ones among eight neighbouring tags; half of them have to show at this
  // width.
  for (int tag = 3950; tag < 3958; ++tag) shown += !Control(open, tag).IsHidden();
  EXPECT_EQ(shown, 4);
  EXPECT_FALSE(Control(open, Tag::kOpenLinks).IsHidden());
  const IRECT strip = Control(open, Tag::kPillStrip).GetRECT();
  open.Window().Click(strip.R - 14, strip.T + 12);
  EXPECT_EQ(CanvasHeight(open), before);
}

TEST(Strips, ANarrowWindowHasItsMacrosInTwoRows) {
  OpenVelmora open({679, 900, 1, "resources"}, [](Velmora& velmora) {
    velmora.ChangeSettings([](Settings& settings) { settings.hideTopPanel = 1; });
  });
  const float before = CanvasHeight(open);
  open.Window().Click(Control(open, Tag::kMacrosCard));
  open.Window().Advance(0.1);
  EXPECT_EQ(CanvasHeight(open), before - 138);
  // The first and fourth macro share a top edge and the fifth lies lower, so the rows break after
  // four.
  EXPECT_EQ(Control(open, controls::HeaderTag::kCardMacro).GetRECT().T,
            Control(open, controls::HeaderTag::kCardMacro + 3).GetRECT().T);
  EXPECT_LT(Control(open, controls::HeaderTag::kCardMacro + 3).GetRECT().T,
            Control(open, controls::HeaderTag::kCardMacro + 4).GetRECT().T);
  // The second knob must move the second macro: both numbers count from their own base by the same
  // step.
  const IRECT knob = Control(open, controls::HeaderTag::kCardMacro + 1).GetRECT();
  open.Window().Press(knob.MidX(), knob.MidY());
  open.Window().MoveTo(knob.MidX(), knob.MidY() - 40);
  open.Window().Release();
  EXPECT_NE(open.Value(GlobalParam::kMacro + 1), 0);
  open.Window().Click(Control(open, Tag::kMacrosCard));
  EXPECT_EQ(CanvasHeight(open), before);
}

// Where the wheels stand is the same in the sound and on the screen, whoever moves them.
TEST(Strips, TheWheelsFollowWhatIsHeard) {
  OpenVelmora open;
  // The order matters: the sound has to take in the message before the window can show where the
  // wheel stands.
  const auto play = [&] {
    open.Play(0.01);
    open.Window().Advance(0.1);
  };
  const auto turn = [&](const iplug::IMidiMsg& msg) {
    open.velmora.DeviceMidi().Push(msg);
    play();
  };
  // Bend runs from -1 to 1 with rest at 0, while the control runs from 0 to 1 with rest in the
  // middle. A bend of 0.5 therefore stands at (1 + 0.5) / 2 = 0.75.
  const auto expect = [&](double bend, double mod, const char* what) {
    EXPECT_NEAR(Control(open, Tag::kPitchWheel).GetValue(), (1 + bend) / 2, 0.01) << what;
    EXPECT_NEAR(Control(open, Tag::kModWheel).GetValue(), mod, 0.01) << what;
    EXPECT_NEAR(open.velmora.Block(0).mPitchBendValue, bend, 0.01) << what;
    EXPECT_NEAR(open.velmora.Block(0).mModWheelValue, mod, 0.01) << what;
  };
  turn(iplug::IMidiMsg::PitchWheel(0.5));
  // 64 of 127 is about 0.504, which the tolerance of 0.01 lets pass as a half.
  turn(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, 64));
  expect(0.5, 0.5, "turned on a keyboard");
  turn(iplug::IMidiMsg::ControlChange(121, 0));
  expect(0, 0, "all controllers reset");
  // Bent again first, so that the reset has something to undo.
  turn(iplug::IMidiMsg::PitchWheel(0.5));
  open.velmora.ResetToDefaults();
  play();
  expect(0, 0, "another sound");
  turn(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, 127));
  expect(0, 1, "the other wheel");
}

TEST(Strips, TheWheelsTextsOpenTheirCard) {
  OpenVelmora open;
  open.Window().Click(Control(open, Tag::kPitchRangeText));
  open.Window().Advance(0.1);
  const IRECT knob = Control(open, Tag::kPitchRange).GetRECT();
  EXPECT_FALSE(Control(open, Tag::kPitchRange).IsHidden());
  open.Window().Press(knob.MidX(), knob.MidY());
  open.Window().MoveTo(knob.MidX(), knob.MidY() - 40);
  open.Window().Release();
  EXPECT_GT(open.Value(GlobalParam::kPitchBendRange), 2);
  // Fifty pixels under the knob is still on the card; only the click far outside it closes the
  // card.
  open.Window().Click(knob.MidX(), knob.B + 50);
  EXPECT_FALSE(Control(open, Tag::kWheelsCard).IsHidden()) << "a press on its ground does nothing";
  open.Window().Click(100, 600);
  EXPECT_TRUE(Control(open, Tag::kWheelsCard).IsHidden());
}

// Sets split ranges the way the window does and pulls at their lanes on the keyboard.
class KeySplit : public ::testing::Test {
 protected:
  void Set(int block, int param, double value) {
    // Values go in as real ones, such as a key number, and are normalized here because the call
    // expects that.
    const int number = BlockParamIndex(block, param);
    open.velmora.SendParameterValueFromUI(number, open.velmora.GetParam(number)->ToNormalized(value));
  }
  void Split(int block, int low, int high) {
    Set(block, BlockParam::kSplitOn, 1);
    Set(block, BlockParam::kSplitLow, low);
    Set(block, BlockParam::kSplitHigh, high);
    open.Window().Advance(0.05);
  }
  int Low(int block) { return static_cast<int>(open.Value(BlockParamIndex(block, BlockParam::kSplitLow))); }
  int High(int block) { return static_cast<int>(open.Value(BlockParamIndex(block, BlockParam::kSplitHigh))); }
  const IVKeyboardControl& Keys() { return dynamic_cast<IVKeyboardControl&>(Control(open, Tag::kKeyboard)); }
  // Six pixels under the upper edge of the keyboard lie the lanes. A pull runs from the middle of
  // one key to that of another.
  void Pull(int from, int to) {
    const float y = Keys().GetRECT().T + 6;
    open.Window().Press(Keys().GetKeyRECT(from).MidX(), y);
    open.Window().MoveTo(Keys().GetKeyRECT(to).MidX(), y);
    open.Window().Release();
  }

  OpenVelmora open;
};

TEST_F(KeySplit, ALaneIsPulledAsAWholeOrByItsEndsEachInOneStep) {
  Split(0, 100, 120);
  open.velmora.ClearHistory();
  // Gripped at 107, between its ends, the lane moves as a whole. The hand goes 20 keys up, but the
  // upper end meets key 127 after 7, so 100-120 becomes 107-127 and keeps its width.
  Pull(107, 127);
  EXPECT_EQ(Low(0), 107);
  EXPECT_EQ(High(0), 127);
  // Both ends come back with one step, and since the history was cleared after the split, nothing
  // remains behind it.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Low(0), 100);
  EXPECT_EQ(High(0), 120);
  EXPECT_FALSE(open.velmora.CanUndo());
  // Gripped at its lower end, only that end follows.
  Pull(100, 90);
  EXPECT_EQ(Low(0), 90);
  EXPECT_EQ(High(0), 120);
}

TEST_F(KeySplit, ThePointerIsItselfAgainAfterAPull) {
  Split(0, 100, 120);
  // Over the end of a lane the pointer changes its shape even before a press.
  open.Window().MoveTo(Keys().GetKeyRECT(100).MidX(), Keys().GetRECT().T + 6);
  EXPECT_NE(open.Window().cursor, ECursor::Arrow);
  Pull(100, 90);
  open.Window().MoveTo(500, 500);
  EXPECT_EQ(open.Window().cursor, ECursor::Arrow);
}

TEST_F(KeySplit, UnderEightLanesEveryKeyCanStillBePressed) {
  // All eight blocks get a lane over the whole keyboard, the most that can lie on the keys.
  for (int block = 0; block < 8; ++block) Split(block, 0, 127);
  std::vector<int> dead;
  for (int key = 0; key < 128; ++key) {
    const IRECT box = Keys().GetKeyRECT(key);
    // Presses three pixels above the lower edge of each key, far from the lanes at the top. Silent
    // keys are collected, so a failure names all of them.
    open.Window().Press(box.MidX(), box.B - 3);
    open.Play(0.01);
    if (!open.velmora.IsKeyVisuallyPressed(key)) dead.push_back(key);
    open.Window().Release();
  }
  EXPECT_EQ(dead, std::vector<int>{});
}

}  // namespace
}  // namespace editor
