/*
 * Drives the scrolling canvas of blocks through a whole open window, with pointer, wheel, fingers
 * and keys, and checks where it ends up and what must stay as it was. The first fixture owns the
 * window and looks controls up by tag or parameter; a second one, derived from it, adds a drag on
 * a knob. Tests read the view or the parameter values, send input, let time pass with Advance() so
 * that movement can run, and compare. Many positions are fixed pixels, so they depend on the
 * layout and size of the window.
 */
#include <gtest/gtest.h>

#include "blocks/canvas/scroll_control.h"
#include "blocks/layout/tables.h"
#include "controls/knob.h"
#include "editor/keys/pill.h"
#include "editor/layout/window_places.h"
#include "editor/open_window.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

struct CanvasTest : ::testing::Test {
  // The cast is unchecked: it holds only as long as the control under kTag is a
  // PluginScrollControl.
  PluginScrollControl& Canvas() {
    return *static_cast<PluginScrollControl*>(open.Graphics().GetControlWithTag(PluginScrollControl::kTag));
  }
  // Takes the first control bound to the parameter, hidden ones included, so a test can also ask a
  // knob whether it is hidden. Callers get a reference, hence the exception when nothing matches.
  iplug::igraphics::IControl& KnobOf(int param) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      if (open.Graphics().GetControl(i)->GetParamIdx() == param) return *open.Graphics().GetControl(i);
    }
    throw std::runtime_error("no knob");
  }
  // A snapshot of every parameter in index order; comparing two of them exactly shows a change in
  // any one.
  std::vector<double> Values() const {
    std::vector<double> values;
    for (int i = 0; i < open.velmora.ParamCount(); ++i) values.push_back(open.Value(i));
    return values;
  }
  OpenVelmora open;
};

TEST_F(CanvasTest, TheTabOfABlockBringsIt) {
  const IRECT strip = Canvas().View().BlockStrip();
  // The strip holds eight equal tabs, so 5.5 / 8 of its width is the middle of the tab with index
  // 5, the block whose knob is looked up next.
  open.Window().Click(strip.L + strip.W() * 5.5f / 8, strip.MidY());
  open.Window().Advance(1);
  const IControl& knob = KnobOf(BlockParamIndex(5, BlockParam::kTune));
  EXPECT_FALSE(knob.IsHidden());
  EXPECT_TRUE(Canvas().View().area.Contains(knob.GetRECT()));
}

TEST_F(CanvasTest, ATitleZoomsItsSectionAndTheCloseBoxLeadsBack) {
  const int cut = BlockParamIndex(0, BlockParam::kCutoff);
  const IRECT before = KnobOf(cut).GetRECT();
  open.Window().Click(45, 692);
  EXPECT_EQ(Canvas().View().group, 1);
  // The knob has to grow by the same factor as the view, while a knob of another section is
  // hidden.
  EXPECT_NEAR(KnobOf(cut).GetRECT().W(), before.W() * Canvas().View().Zoom(), 0.01f);
  EXPECT_TRUE(KnobOf(BlockParamIndex(0, BlockParam::kTune)).IsHidden());
  open.Window().Click(16 + 20, 130 + 20);
  EXPECT_EQ(KnobOf(cut).GetRECT(), before);
}

// Lays a grid of 16 by 21 points over the window. Starting from block 3 leaves room to scroll both
// ways.
TEST_F(CanvasTest, TheWheelScrollsWhereverThePointerIsAndTurnsNothing) {
  Canvas().NavigateAndFocusOsc(3);
  open.Window().Advance(1);
  const std::vector<double> before = Values();
  int way = 1;
  for (float y = 10; y < 1154; y += 57) {
    for (float x = 15; x < 1740; x += 111) {
      const float from = Canvas().View().x;
      if (dynamic_cast<ValuePill*>(open.Graphics().GetMouseControl(x, y, false))) continue;  // a number
      // The direction flips between the two wheel turns at a point, so the second leads back and
      // the canvas doesn't creep to an end, where x could no longer change.
      open.Window().Wheel(x, y, static_cast<float>(way), {.S = true});
      open.Window().Advance(1.0 / 60);
      EXPECT_NE(Canvas().View().x, from) << "at " << x << ", " << y;
      way = -way;
      open.Window().Wheel(x, y, static_cast<float>(way), {.S = true});
      open.Window().Advance(0.05);
    }
  }
  EXPECT_EQ(Values(), before);
}

// The pointer isn't moved after the scroll, so the second block's knob can only learn that it is
// under it from the frames that Advance() runs.
TEST_F(CanvasTest, APointerThatRestsIsOverWhatScrollsBelowIt) {
  open.Window().Advance(0.1);
  iplug::igraphics::IControl& first = KnobOf(BlockParamIndex(0, BlockParam::kPhase));
  iplug::igraphics::IControl& other = KnobOf(BlockParamIndex(1, BlockParam::kPhase));
  open.Window().MoveTo(first.GetRECT().MidX(), first.GetRECT().T + 48);
  EXPECT_TRUE(first.GetMouseIsOver());
  Canvas().NavigateAndFocusOsc(1);
  open.Window().Advance(1);
  EXPECT_FALSE(first.GetMouseIsOver());
  EXPECT_TRUE(other.GetMouseIsOver());
}

TEST_F(CanvasTest, WhatHasScrolledUnderAPanelCantBeHit) {
  open.Graphics().Resize(1740, 700, 1);
  int under = 0;
  // Here y only counts nine rounds; the canvas moves on by 37 and 60 in each, so different knobs
  // come to lie outside the pane.
  for (float y = 0; y < 500; y += 60) {
    Canvas().ScrollBy(37, 60);
    open.Window().Advance(1);
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* knob = open.Graphics().GetControl(i)->As<ModulatableKnob>();
      // Leaves the visible knobs that belong to a block, as those are the ones that scroll.
      if (!knob || knob->IsHidden() || kVelmoraParams.PlaceOf(knob->GetParamIdx()).block < 0) continue;
      const float midX = knob->GetRECT().MidX(), midY = knob->GetRECT().T + 48;
      if (Canvas().View().Pane().Contains(midX, midY)) continue;
      ++under;
      EXPECT_FALSE(knob->IsHit(midX, midY));
    }
  }
  // Without this the test would also pass if no knob had ever been outside the pane.
  EXPECT_GT(under, 10);
}

// A pull goes on wherever the pointer gets, and turns nothing on its way.
TEST_F(CanvasTest, PullingTheCanvasTouchesNothingElse) {
  const IMouseMod alt{.L = true, .A = true};
  const std::vector<double> before = Values();
  for (const auto& [x, y] : {std::pair(77.f, 62.f), std::pair(1735.f, 1149.f)}) {  // a knob, and the corner
    Canvas().NavigateAndFocusOsc(3);
    open.Window().Advance(1);
    const float from = Canvas().View().x;
    open.Window().Press(15, 600, alt);
    // Three positions near the target, for the knob (77, 62), (72, 59.5) and (67, 57), so that
    // there is movement over it and not just an arrival.
    for (const float way : {0.f, 5.f, 10.f}) open.Window().MoveTo(x - way, y - way / 2, alt);
    open.Window().Advance(1);
    EXPECT_NE(Canvas().View().x, from);
    open.Window().Release(alt);
    open.Window().Advance(0.1);
    EXPECT_EQ(Values(), before);
    // The second target is the window's corner, where a pull must not turn into a resize.
    EXPECT_EQ(open.Graphics().Width(), 1740);
    const float there = Canvas().View().x;
    open.Window().MoveTo(800, 600);
    open.Window().Advance(1);
    // After the release the pointer is free again: moving it must leave the canvas where it is.
    EXPECT_EQ(Canvas().View().x, there);
  }
}

TEST_F(CanvasTest, FingersPullItFromItsGround) {
  const std::vector<double> before = Values();
  const IMouseMod first{.L = true, .touch = 1}, second{.L = true, .touch = 2};
  // Returns how far the canvas went while the fingers moved 200 pixels in eleven positions with a
  // frame after each. The callers take the absolute value, so only the distance counts.
  const auto pull = [&](bool withTwo) {
    Canvas().NavigateAndFocusOsc(3);
    open.Window().Advance(1);
    const float from = Canvas().View().x;
    open.Window().Press(15, 600, first);  // beside the blocks
    if (withTwo) open.Window().Press(700, 620, second);
    for (float way = 0; way <= 200; way += 20) {
      open.Window().MoveTo(15 + way, 600, first);
      if (withTwo) open.Window().MoveTo(700 + way, 620, second);
      open.Window().Advance(1.0 / 60);
    }
    open.Window().Release(first);
    if (withTwo) open.Window().Release(second);
    open.Window().Advance(1);
    return Canvas().View().x - from;
  };
  EXPECT_GT(std::fabs(pull(true)), 90);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kAlt));  // "ALT"
  // One finger is enough once "ALT" has been clicked; before that, two were used.
  EXPECT_GT(std::fabs(pull(false)), 90);
  EXPECT_EQ(Values(), before);
}

TEST_F(CanvasTest, AFingerThatOpenedAMenuTurnsNothingWhenTheMenuIsGone) {
  const std::vector<double> before = Values();
  const IRECT hold = open.Graphics().GetControlWithTag(Tag::kHold)->GetRECT();
  open.Window().Press(hold.MidX(), hold.MidY());
  open.Window().Advance(1);
  // The rest proves something only if the long press did open the menu, so the test stops here
  // otherwise.
  ASSERT_TRUE(open.Graphics().IsMenuOpen());
  open.Window().Key(iplug::kVK_ESCAPE);
  // The finger is still down from the press on the hold button, and now moves over a knob.
  for (const float y : {62.f, 40.f}) open.Window().MoveTo(77, y, {.L = true});  // a knob
  open.Window().Release();
  EXPECT_EQ(Values(), before);
}

TEST_F(CanvasTest, ANewSoundComesWithABlockThatIsOn) {
  Canvas().NavigateAndFocusOsc(6);
  open.Window().Advance(1);
  EXPECT_EQ(Canvas().CurrentBlock(), 6);
  // Putting the current sound again counts as a new one, and the canvas has to leave block 6 for
  // block 0.
  open.velmora.PutSound(open.velmora.CurrentSound());
  open.Window().Advance(1);
  EXPECT_EQ(Canvas().CurrentBlock(), 0);
}

// What the window shows after any way there must be what it shows when everything is painted anew.
int WrongPixels(OpenVelmora& open) {
  // This is a reference to the living picture, which the forced frame overwrites, so the old
  // pixels have to be copied first.
  const Surface& shown = open.Window().shown;
  Surface before(shown.Width(), shown.Height());
  before.Copy(shown, shown.Bounds());
  open.Graphics().ForceRedrawFrames(1);
  open.Graphics().RunFrame();
  int wrong = 0;
  for (int y = 0; y < shown.Height(); ++y) {
    for (int x = 0; x < shown.Width(); ++x) {
      // Compares the three lower bytes of a pixel one by one; the top byte is left out.
      for (int shift = 0; shift < 24; shift += 8) {
        const int a = static_cast<int>(before.At(x, y) >> shift & 255),
                  b = static_cast<int>(shown.At(x, y) >> shift & 255);
        // Differences up to 16 are let through: 128 against 144 passes, 128 against 145 counts.
        // The break keeps a pixel from being counted more than once.
        if (std::abs(a - b) > 16) {
          ++wrong;
          break;
        }
      }
    }
  }
  return wrong;
}

TEST(ScrolledCanvas, LooksAsIfItHadBeenPaintedAnew) {
  for (const float scale : {1.f, 0.85f, 1.5f}) {
    OpenVelmora open({1300, 760, scale, "resources"});
    auto& canvas =
        *static_cast<PluginScrollControl*>(open.Graphics().GetControlWithTag(PluginScrollControl::kTag));
    for (int step = 0; step < 12; ++step) {
      // Jumps to block 3, 7 and 3 again at steps 0, 4 and 8; the small scrolls between them start
      // from wherever the canvas is by then.
      if (step % 4 == 0) canvas.NavigateAndFocusOsc((step + 3) % 8);
      canvas.ScrollBy(31.f * static_cast<float>(step % 3), step % 2 ? 45.f : -20.f);
      const int param = BlockParamIndex(step % 8, step % 2 ? BlockParam::kOscOn : BlockParam::kCutoff);
      open.velmora.SendParameterValueFromUI(param, 0.1 * step);
      // The call before hands the value on as an edit from the UI; this one brings it to the
      // controls, so that they have something to repaint.
      open.velmora.SendParameterValueFromDelegate(param, 0.1 * step, true);
      open.Window().MoveTo(100.f * static_cast<float>(step), 300);
      open.Window().Advance(0.05 * (1 + step % 3));  // often in the middle of the way
      EXPECT_EQ(WrongPixels(open), 0) << "scale " << scale << ", step " << step;
    }
  }
}

// --- Turning by hand, in the real window

struct TurningTest : CanvasTest {
  // Presses 48 below the knob's top and goes up in steps of 20. The end isn't reached: 100 gives
  // 0, 20, 40, 60 and 80.
  void Drag(int param, float up, IMouseMod mod = {.L = true}) {
    const IRECT box = KnobOf(param).GetRECT();
    open.Window().Press(box.MidX(), box.T + 48, mod);
    for (float y = 0; y < up; y += 20) {
      open.Window().MoveTo(box.MidX(), box.T + 48 - y, mod);
      open.Window().Advance(0.1);
    }
    open.Window().Release(mod);
  }
};

TEST_F(TurningTest, AnEditOfAllBlocksIsTakenBackAtOnce) {
  const std::vector<double> before = Values();
  Drag(BlockParamIndex(0, BlockParam::kPhase), 200, {.L = true, .A = true});
  for (int b = 0; b < kNumBlocks; ++b)
    EXPECT_GT(open.Value(BlockParamIndex(b, BlockParam::kPhase)),
              before[BlockParamIndex(b, BlockParam::kPhase)]);
  // One call has to take back the edit of every block.
  open.velmora.UndoParamChange();
  EXPECT_EQ(Values(), before);
}

TEST_F(TurningTest, KnobsThatAreResetInOneSweepComeBackTogether) {
  const int pan = BlockParamIndex(0, BlockParam::kPan), volume = BlockParamIndex(0, BlockParam::kVolume);
  // Both knobs are first dragged away, so that finding them at their defaults later means they
  // were reset.
  Drag(pan, 100);
  open.Window().Advance(1);
  Drag(volume, 100);
  open.Window().Advance(1);
  const std::vector<double> before = Values();
  const IRECT from = KnobOf(pan).GetRECT(), to = KnobOf(volume).GetRECT();
  open.Window().Click(from.MidX(), from.T + 48);
  // A press right after a click at the same place is a double click, which resets the knob; moving
  // on with the button down resets the next one too.
  open.Window().Press(from.MidX(), from.T + 48);
  open.Window().MoveTo(to.MidX(), to.T + 48);
  open.Window().Release();
  for (const int param : {pan, volume})
    EXPECT_EQ(open.Value(param), open.velmora.GetParam(param)->GetDefault());
  open.velmora.UndoParamChange();
  EXPECT_EQ(Values(), before);
}

}  // namespace
}  // namespace editor
