/*
 * Works the arpeggiator, LFO, sample loop and wave controls of a block through the whole window,
 * and checks their values, their undo steps and what they draw. The fixture scrolls down to these
 * sections at the start and offers a press on a grid step and a relative drag, which share the
 * pointer's position: a drag goes on from wherever the last input left it. Most tests make an edit
 * with the pointer, compare values, then undo and compare again. The last one sweeps over the
 * first block's controls and checks that Alt carries an edit to the other seven.
 */
#include <gtest/gtest.h>

#include <set>

#include "blocks/canvas/scroll_control.h"
#include "blocks/lfo/lfo_display.h"
#include "blocks/lfo/lfo_tabs.h"
#include "editor/layout/window_places.h"
#include "editor/open_window.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using P = BlockParam;
using iplug::igraphics::IRECT;

// The sections below the filter, through the whole window.
struct ColumnTest : ::testing::Test {
  ColumnTest() {
    // 5000 down brings the lower sections into view, and the time after it lets the movement come
    // to rest before positions are read.
    static_cast<PluginScrollControl*>(Tagged(PluginScrollControl::kTag))->ScrollBy(0, 5000);
    open.Window().Advance(2);
  }
  iplug::igraphics::IControl* Tagged(int tag) { return open.Graphics().GetControlWithTag(tag); }
  double Value(int block, int param) { return open.Value(BlockParamIndex(block, param)); }
  IRECT Grid(int block) {
    for (int i = 0;; ++i) {
      // The count goes down only at grids, because the second half isn't evaluated for other
      // controls. For block 1 the first grid takes it from 1 to 0 and the second one is returned.
      // There has to be such a grid, as the loop has no other end.
      if (open.Graphics().GetControl(i)->IsArpGridControl() && block-- == 0)
        return open.Graphics().GetControl(i)->GetRECT();
    }
  }
  // The middle of a step in a row: 0 length, 1 pitch, 2 velocity.
  void PressStep(int step, int row, const iplug::igraphics::IMouseMod& mod = {.L = true}) {
    const IRECT grid = Grid(0);
    // For step 3 in row 1 this is 3.5 step widths right of the margin and 20 + 33 * 1.5 = 69.5
    // below the top.
    open.Window().Press(grid.L + 16 + (grid.W() - 16) / 16 * (static_cast<float>(step) + 0.5f),
                        grid.T + 20 + 33 * (static_cast<float>(row) + 0.5f), mod);
  }
  void DragBy(float y, const iplug::igraphics::IMouseMod& mod = {.L = true}) {
    float x = 0, from = 0;
    open.Graphics().GetMouseLocation(x, from);
    open.Window().MoveTo(x, from + y, mod);
  }
  OpenVelmora open;
};

TEST_F(ColumnTest, AStepIsPulledToItsPitchAsOneStepBack) {
  PressStep(3, 1);
  // Seven moves of 5 pixels make 35, which is a pitch of 7. All of them belong to one press and so
  // to one undo step.
  for (int i = 0; i < 7; ++i) DragBy(-5);
  open.Window().Release();
  EXPECT_EQ(Value(0, P::kArpPitch + 3), 7);
  PressStep(5, 2, {.L = true, .A = true});
  DragBy(100, {.L = true, .A = true});
  open.Window().Release();
  EXPECT_EQ(Value(0, P::kArpVelocity), 0.5);
  // The press was on step 5, but with Alt the first and the last step have changed as well.
  EXPECT_EQ(Value(0, P::kArpVelocity + 15), 0.5);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(0, P::kArpVelocity), 1);
  // The first undo takes back the velocities alone; the pitch was an edit of its own.
  EXPECT_EQ(Value(0, P::kArpPitch + 3), 7);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(0, P::kArpPitch + 3), 0);
}

TEST_F(ColumnTest, AnotherBlockFollowsTheArpeggiatorUntilItIsUndone) {
  const IRECT links = Tagged(blocks::BlockTag::kArpLink + 1)->GetRECT();  // of the second block
  open.velmora.SendParameterValueFromUI(BlockParamIndex(1, P::kArpOn), 1);
  open.Window().Click(links.L + 5, links.T + 30 + 30 + 10);  // "5"
  // Blocks count from 0 here, so the button "5" is block 4, which now takes its notes from block
  // 1.
  EXPECT_EQ(open.velmora.GetArpMidiSource(4), 1);
  EXPECT_EQ(Value(4, P::kArpOn), 1);
  open.velmora.UndoParamChange();
  // A block whose source is its own number follows no other.
  EXPECT_EQ(open.velmora.GetArpMidiSource(4), 4);
}

TEST_F(ColumnTest, OneOfFourLfosIsSeenAndCopiedOntoAnother) {
  // Gives the first LFO a rate of its own, so that the copy can be told from what the third had
  // before.
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::Lfo(0, P::kLfoRate)), 0.9);
  const IRECT tabs = Tagged(blocks::BlockTag::kLfoTabs)->GetRECT();
  const auto clickCopy = [&](int tab, int shown) {
    const IRECT box = LFOTabSelector::LayOut(tabs, tab, shown).copy;
    open.Window().Click(box.MidX(), box.MidY());
  };
  // The first click picks the LFO up, the second puts it onto the one with index 2. The layout
  // depends on which LFO is shown, and copying must not change that: it is still 0 afterwards.
  clickCopy(0, 0);
  clickCopy(2, 0);
  EXPECT_EQ(Value(0, P::Lfo(2, P::kLfoRate)), Value(0, P::Lfo(0, P::kLfoRate)));
  // Each LFO has its own button for copying the wave, and whether that is hidden tells which LFO
  // is seen.
  const auto shown = [&](int lfo) { return !Tagged(blocks::BlockTag::kCopyLfoWave + lfo)->IsHidden(); };
  EXPECT_TRUE(shown(0) && !shown(2));
  const IRECT tab = LFOTabSelector::LayOut(tabs, 2, 0).label;
  open.Window().Click(tab.L + 5, tab.MidY());
  EXPECT_TRUE(!shown(0) && shown(2));
}

TEST_F(ColumnTest, AnLfoThatHoldsRestsWhereItsWaveIsDrawnToTheEnd) {
  open.velmora.OnReset();
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::kLfoHold), 1);
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::Lfo(0, P::kLfoRate)), 0.5);
  open.velmora.SetLink(LinkSource::Lfo(0, 0), BlockParamIndex(0, P::kPan), 0.1);
  const blocks::LfoPlayLine* line = nullptr;
  for (int i = 0; i < open.Graphics().NControls() && !line; ++i)
    line = dynamic_cast<blocks::LfoPlayLine*>(open.Graphics().GetControl(i));
  ASSERT_TRUE(line);
  // Plays one note and then reads the row of pixels through the middle of the line. If the line
  // came to rest elsewhere after a later note, the rows would differ.
  const auto play = [&] {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    open.Live(0.6);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
    open.Live(0.1);
    std::vector<uint32_t> pixels;
    const IRECT& box = line->GetRECT();
    for (float x = box.L; x < box.R; ++x)
      pixels.push_back(open.Graphics().Picture().At(static_cast<int>(x), static_cast<int>(box.MidY())));
    return pixels;
  };
  const auto first = play();
  for (int note = 1; note < 4; ++note) EXPECT_EQ(play(), first) << note;
}

TEST_F(ColumnTest, ALoopIsPulledAsAWholeAndComesBackInOneStep) {
  open.velmora.GetParam(BlockParamIndex(0, P::kWaveform))->Set(10);
  const auto set = [&](int param, double value) {
    open.velmora.SendParameterValueFromUI(BlockParamIndex(0, param), value);
    open.velmora.SendParameterValueFromDelegate(BlockParamIndex(0, param), value, true);
  };
  set(P::kSampleLoop, 1);
  set(P::kSampleLoopStart, 0.2);
  set(P::kSampleLoopEnd, 0.6);
  static_cast<PluginScrollControl*>(Tagged(PluginScrollControl::kTag))->ScrollBy(0, -5000);
  open.Window().Advance(2);
  const IRECT display = Tagged(blocks::BlockTag::kCopyWave)->GetRECT();  // the copy button in its corner
  const float right = display.R + 5, left = right - 182, bottom = display.B + 81;
  const auto pull = [&](float way, int steps) {
    open.Window().Advance(0.1);
    const double shift = Value(0, P::kSampleLoopShift);
    // The loop from 0.2 to 0.6 has its middle at 0.4. The shift is added so that a loop moved
    // earlier is still gripped there.
    open.Window().Press(left + 5 + 172 * static_cast<float>(0.4 + shift), bottom + 10);
    for (int i = 0; i < steps; ++i) {
      float x = 0, y = 0;
      open.Graphics().GetMouseLocation(x, y);
      open.Window().MoveTo(x + way / static_cast<float>(steps), y, {.L = true});
    }
    open.Window().Release();
  };
  pull(43, 1);
  EXPECT_NEAR(Value(0, P::kSampleLoopShift), 0.1, 0.001);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(0, P::kSampleLoopShift), 0);
  // The same 43 pixels in steps of one: what each small movement adds must not be lost on the way.
  pull(43, 43);
  EXPECT_NEAR(Value(0, P::kSampleLoopShift), 0.1, 0.001) << "many small movements lead equally far";
  // Ten times the distance would lead far past the end. The shift stops at 0.4, where the loop's
  // end of 0.6 reaches 1.
  pull(430, 1);
  EXPECT_NEAR(Value(0, P::kSampleLoopShift), 0.4, 0.001) << "its end is the sample's";
}

TEST_F(ColumnTest, AWaveIsDrawnAndEachStrokeIsOneStep) {
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::Lfo(1, P::kLfoWave)), 7 / 9.0);
  open.velmora.SendParameterValueFromDelegate(BlockParamIndex(0, P::Lfo(1, P::kLfoWave)), 7 / 9.0, true);
  const IRECT tab = LFOTabSelector::LayOut(Tagged(blocks::BlockTag::kLfoTabs)->GetRECT(), 1, 0).label;
  open.Window().Click(tab.L + 5, tab.MidY());
  open.Window().Advance(0.1);
  open.Window().Click(*Tagged(blocks::BlockTag::kEditLfoWave + 1));  // the pencil
  const auto points = [&] { return open.velmora.mDetails->blocks[0].waves[1].points.size(); };
  open.Window().Click(110, 164 + 20);  // "Line"
  // The stroke's own points replace those in the stretch it covers, so the count falls from 5 to
  // 4.
  open.Window().Press(400, 400);
  open.Window().MoveTo(1500, 700, {.L = true});
  open.Window().Release();
  open.Window().Advance(0.1);
  EXPECT_EQ(points(), 4U) << "it takes the place of what lay there";
  open.velmora.UndoParamChange();
  EXPECT_EQ(points(), 5U);
}

// Everything in the first block that turns or switches a parameter of it.
TEST_F(ColumnTest, AltReachesTheSameControlInAllEightBlocks) {
  auto& canvas = *static_cast<PluginScrollControl*>(Tagged(PluginScrollControl::kTag));
  std::set<int> tried;
  std::string failed;
  int changed = 0;
  // Goes to the top first and then down in three parts, so that controls from the whole column
  // come into view.
  for (const float scroll : {-5000.f, 500.f, 500.f, 500.f}) {
    canvas.ScrollBy(0, scroll);
    open.Window().Advance(1);
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* control = open.Graphics().GetControl(i);
      const ParamPlace place = kVelmoraParams.PlaceOf(control->GetParamIdx());
      const IRECT& box = control->GetRECT();
      // The point to press is the middle for most shapes; a box 82 wide is taken 10 further left,
      // and one taller than 100 is taken 30 below its top.
      const float x = box.MidX() - (box.W() == 82 ? 10 : 0), y = box.H() > 100 ? box.T + 30 : box.MidY();
      // The parameter is entered as tried only when the other conditions let it through. A control
      // that is hidden or covered at this scroll position therefore gets another chance at the
      // next.
      if (control->IsHidden() || place.block != 0 || !control->IsHit(x, y) ||
          open.Graphics().GetMouseControl(x, y, false) != control || !tried.insert(place.param).second)
        continue;
      const double before = Value(0, place.param);
      open.Window().Press(x, y, {.L = true, .A = true});
      for (int way = 1; way < 20; ++way)
        open.Window().MoveTo(x, y - 10 * static_cast<float>(way), {.L = true, .A = true});
      open.Window().Release({.L = true, .A = true});
      open.Window().Advance(0.6);
      // Closes what the press may have opened, so that it doesn't cover the controls that follow.
      open.Window().Key(kVK_ESCAPE);
      changed += Value(0, place.param) != before;
      // Names a parameter once, at the first block that differs: setting b to 8 ends the loop.
      for (int b = 1; b < 8; ++b)
        if (Value(b, place.param) != Value(0, place.param))
          failed += std::to_string(place.param) + " ", b = 8;
    }
  }
  EXPECT_EQ(failed, "");
  // Blocks that all stayed the same would agree too, so enough controls must really have changed
  // something.
  EXPECT_GT(changed, 50);
}

}  // namespace
}  // namespace editor
