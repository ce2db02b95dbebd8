/*
 * Clicks the small controls in the block headers of the whole editor and reads back parameters,
 * history and what is shown. The copy buttons share one state: a first click picks something up, a
 * click on the same kind in another block puts it down, and then the copy is gone. The fixture's
 * Turn sets a start value without leaving a trace in the history, so each undo step a test finds
 * comes from its own clicks.
 */
#include <gtest/gtest.h>

#include "controls/cards/hint_overlay.h"
#include "editor/open_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/numbers/param_ids.h"

// What is switched, copied and routed beside the blocks' titles.
namespace editor {
namespace {

using namespace iplug::igraphics;
using P = BlockParam;
using T = blocks::BlockTag;

struct BlockHeader : ::testing::Test {
  BlockHeader() { open.velmora.OnReset(); }
  // Takes the value in the parameter's own units and sends it as the editor would, normalized. The
  // history is cleared each time, so Turn must not stand between a click and its undo.
  void Turn(int block, int param, double value) {
    open.velmora.SendParameterValueFromUI(
        BlockParamIndex(block, param),
        open.velmora.GetParam(BlockParamIndex(block, param))->ToNormalized(value));
    open.velmora.ClearHistory();
  }
  double Value(int block, int param) const { return open.Value(BlockParamIndex(block, param)); }
  void Click(int tag, IMouseMod mod = {.L = true}) {
    const IRECT& box = open.Graphics().GetControlWithTag(tag)->GetRECT();
    open.Window().Click(box.MidX(), box.MidY(), mod);
    open.Window().Advance(0.6);  // or two clicks are a double one
  }
  // Looks only in the first panel, so entries of an open submenu are not found. The pause after
  // the click lets the menu act before the test goes on.
  void Choose(const std::string& text) {
    const MenuPanel& panel = open.Graphics().GetPopupMenuControl()->Panels().at(0);
    for (const MenuPanel::Cell& cell : panel.cells) {
      if (panel.menu->GetItem(cell.item)->GetText() != text) continue;
      open.Window().Click(cell.rect.MidX(), cell.rect.MidY());
      open.Window().Advance(0.1);
      return;
    }
    FAIL() << text;
  }
  OpenVelmora open;
};

TEST_F(BlockHeader, WhatIsPickedUpIsPutDownOnceAsOneStep) {
  Turn(0, P::kCutoff, 500);
  Turn(0, P::kPan, 30);
  Turn(0, P::kWaveform, 2);
  Click(T::kCopyBlock);
  Click(T::kCopyBlock + 1);
  EXPECT_NEAR(Value(1, P::kCutoff), 500, 0.1);
  EXPECT_EQ(Value(1, P::kPan), 30);
  Click(T::kCopyBlock + 2);  // picks up the third block: nothing is left from before
  EXPECT_EQ(Value(2, P::kPan), 0);
  // One undo has to take back cutoff, pan and waveform together, and nothing may be left after it.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Value(1, P::kPan), 0);
  EXPECT_EQ(Value(1, P::kWaveform), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(BlockHeader, ASecondClickOrEscapeLetsACopyGo) {
  Turn(0, P::kCutoff, 500);
  Click(T::kCopyFilter);
  // The same button again lets the copy go. Otherwise the next click, on the second block, would
  // put 500 there instead of picking up its 20000.
  Click(T::kCopyFilter);
  Click(T::kCopyFilter + 1);  // the second block is picked up
  Click(T::kCopyFilter + 1);
  Click(T::kCopyFilter);
  open.Window().Key(iplug::kVK_ESCAPE);
  // After Escape this click picks up the second block. It writes nothing, so the cutoff is still
  // 20000 and there is nothing to undo.
  Click(T::kCopyFilter + 1);
  EXPECT_EQ(Value(1, P::kCutoff), 20000);
  EXPECT_FALSE(open.velmora.CanUndo());
  Click(T::kCopyWave);  // another kind, though it lies over a menu
  EXPECT_FALSE(open.Graphics().IsMenuOpen());
  Click(T::kCopyFilter);
  Click(T::kCopyFilter + 1);
  EXPECT_NEAR(Value(1, P::kCutoff), 500, 0.1);
}

TEST_F(BlockHeader, AnotherSoundLetsACopyGo) {
  Click(T::kCopyBlock);
  // The same sound is put back, so no value differs; that a sound was put at all has to be enough
  // to drop the copy.
  open.velmora.PutSound(open.velmora.CurrentSound());
  Turn(0, P::kPan, 30);
  Click(T::kCopyBlock + 1);  // picks up the second block
  EXPECT_EQ(Value(1, P::kPan), 0);
}

TEST_F(BlockHeader, AnLfoTakesNoSample) {
  Turn(0, P::kWaveform, 10);
  Click(T::kCopyWave);
  Click(T::kCopyLfoWave);
  // The refused click changes nothing, makes no step and keeps the copy, so it can still go to
  // another block.
  EXPECT_EQ(Value(0, P::Lfo(0, P::kLfoWave)), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
  Click(T::kCopyWave + 1);  // the copy is still there
  EXPECT_EQ(Value(1, P::kWaveform), 10);
}

// 1 feeds 2, and 2 feeds 3: a third block like the first one would wait for 2, which waits for it.
TEST_F(BlockHeader, ACopyThatWouldCloseACircleLeavesThatOutAndSaysSo) {
  for (const int block : {0, 1}) {
    // One bit for each target: the first block gets 2, which is OSC 2, and the second gets 4,
    // which is OSC 3.
    Turn(block, P::kSendTo, 2 << block);
    Turn(block, P::kDFM, 1);
  }
  Turn(0, P::kPan, 30);
  Click(T::kCopyBlock);
  Click(T::kCopyBlock + 2);
  EXPECT_EQ(Value(2, P::kPan), 30);
  // The rest of the copy arrives, as the pan shows; only the route to OSC 2 is left out.
  EXPECT_EQ(Value(2, P::kSendTo), 0);
  IGraphics& g = open.Graphics();
  EXPECT_EQ(static_cast<controls::HintOverlay&>(*g.GetControl(g.NControls() - 2)).ShownText(),
            "Cannot Loop: OSC 2 and OSC 3 would feed each other, and both fall silent.");
}

TEST_F(BlockHeader, SoloIsOneStepForOneBlockOrForAll) {
  Click(T::kSolo + 1);
  EXPECT_EQ(Value(1, P::kSolo), 1);
  EXPECT_EQ(Value(0, P::kSolo), 0);
  // With Alt all blocks are switched on, though the second one was on already. One undo has to
  // bring back that mixed state and not switch everything off.
  Click(T::kSolo, {.L = true, .A = true});
  for (int b = 0; b < kNumBlocks; ++b) EXPECT_EQ(Value(b, P::kSolo), 1);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  for (int b = 0; b < kNumBlocks; ++b) EXPECT_EQ(Value(b, P::kSolo), b == 1);
}

TEST_F(BlockHeader, TheSendMenuMakesAndRemovesRoutes) {
  // 9 is 1 + 8, so OSC 3 feeds OSC 1 and OSC 4. Taking away OSC 1 leaves 8, and taking away OSC 4
  // leaves 0, with which the block is no modulator any more.
  Turn(2, P::kSendTo, 9);
  Turn(2, P::kAM, 1);
  Click(T::kSendMenu + 2);
  // Choosing the block itself does nothing and leaves the menu open for the next choice. Two undos
  // reach the start, so it made no step either.
  Choose("OSC 3");  // itself
  Choose("OSC 1");
  EXPECT_EQ(Value(2, P::kSendTo), 8);
  EXPECT_TRUE(open.velmora.IsBlockModulator(2));
  Click(T::kSendMenu + 2);
  Choose("OSC 4");
  EXPECT_EQ(Value(2, P::kSendTo), 0);
  EXPECT_FALSE(open.velmora.IsBlockModulator(2));
  open.velmora.UndoParamChange();
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(2, P::kSendTo), 9);
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(BlockHeader, RecordingIsArmedForItsBlock) {
  Click(T::kRecordKnobs + 1);
  EXPECT_TRUE(open.velmora.Song().GetOscParamRecordActive(1));
  EXPECT_FALSE(open.velmora.Song().GetOscParamRecordActive(0));
  Click(T::kRecordKnobs + 1);
  EXPECT_FALSE(open.velmora.Song().GetOscParamRecordActive(1));
}

TEST_F(BlockHeader, TheMeterShowsBothSidesAndRestsInSilence) {
  Turn(0, P::kPan, -100);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
  open.Play(0.2);
  const auto& levels = open.velmora.View().mBlockLevels[0];
  EXPECT_GT(levels[0], 0.1);
  EXPECT_LT(levels[1], 0.01);
  open.Window().Advance(0.1);
  // Frames are counted because a meter at rest must not keep the window drawing: the count grows
  // while there is sound and stands still after four seconds of silence.
  int frames = open.Window().framesShown;
  open.Play(0.2);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
  open.Play(0.2);
  open.Window().Advance(0.1);
  EXPECT_GT(open.Window().framesShown, frames);
  open.Play(4);
  open.Window().Advance(0.1);
  frames = open.Window().framesShown;
  open.Window().Advance(0.5);
  EXPECT_EQ(open.Window().framesShown, frames);
}

// Three controls share the place of the glide knob.
TEST_F(BlockHeader, TheGlideKnobLeavesItsSwitchesTheirPlace) {
  const IRECT knob = [&] {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      const IControl& control = *open.Graphics().GetControl(i);
      // The bare parameter number, without BlockParamIndex, finds the knob of the first block,
      // whose values are read below.
      if (control.GetParamIdx() == P::kGlissando) return control.GetRECT();
    }
    return IRECT{};
  }();
  const float x = knob.MidX(), y = knob.T + 48.75f;
  const auto click = [&](float dX, float dY) {
    open.Window().Click(x + dX, y + dY);
    open.Window().Advance(0.6);
  };
  click(40, 20);
  EXPECT_EQ(Value(0, P::kAlwaysGlide), 1);
  click(18, 18);  // on the dial
  EXPECT_EQ(Value(0, P::kAlwaysGlide), 1);
  EXPECT_EQ(Value(0, P::kSmartGlide), 0);
  click(5, 5);
  EXPECT_EQ(Value(0, P::kSmartGlide), 1);
  open.Window().Click(
      *open.Graphics().GetControlWithTag(blocks::BlockTag::kEffects));  // another page is in its place
  open.Window().Advance(0.1);
  // The same place as the first click. A switch that still listened under the other page would
  // turn the value back to 0.
  click(40, 20);
  EXPECT_EQ(Value(0, P::kAlwaysGlide), 1);
}

}  // namespace
}  // namespace editor
