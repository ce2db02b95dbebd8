/*
 * Drives a whole editor with simulated mouse, fingers, wheel and keys and checks how blocks are
 * routed into each other, both on the canvas and on the routing card. A test brings the blocks
 * into a state with Set, works the window, lets its clock run and then reads parameters or card
 * positions back. The fixture owns the open editor, so no test sees the routes or the undo history
 * of another. Many tests count undo steps, and a Set counts as one unless the history is cleared
 * after it.
 */
#include <gtest/gtest.h>

#include "blocks/canvas/scroll_control.h"
#include "blocks/lfo/lfo_tabs.h"
#include "blocks/routes/route_lines.h"
#include "blocks/wave_editor/custom_wave_editor.h"
#include "controls/cards/hint_overlay.h"
#include "controls/cards/hint_texts.h"
#include "editor/hints.h"
#include "editor/open_window.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using P = BlockParam;
using iplug::igraphics::IGraphics;
using iplug::igraphics::IMouseMod;
using iplug::igraphics::IRECT;

// Who shapes whom, on the canvas and on the card.
struct RoutingTest : ::testing::Test {
  RoutingTest() { open.Window().Advance(0.1); }
  double Value(int block, int param) { return open.Value(BlockParamIndex(block, param)); }
  // Takes the value in the parameter's own units. It is sent once as a change by hand, which
  // leaves an undo step, and once from the delegate, so that the controls show it. The clock then
  // runs on for whatever follows from the change.
  void Set(int block, int param, double value) {
    const int number = BlockParamIndex(block, param);
    const double normalized = open.velmora.GetParam(number)->ToNormalized(value);
    open.velmora.SendParameterValueFromUI(number, normalized);
    open.velmora.SendParameterValueFromDelegate(number, normalized, true);
    open.Window().Advance(0.05);
  }
  // The first control that shows it.
  iplug::igraphics::IControl& Of(int block, int param) {
    // The loop has no end of its own, so the parameter must have a control.
    for (int i = 0;; ++i) {
      if (open.Graphics().GetControl(i)->GetParamIdx() == BlockParamIndex(block, param))
        return *open.Graphics().GetControl(i);
    }
  }
  // The cast is unchecked: the control under this tag must be the card.
  RoutingMatrixOverlay& Card() {
    return *static_cast<RoutingMatrixOverlay*>(open.Graphics().GetControlWithTag(Tag::kRoutingCard));
  }
  // Goes through the send menu of block 0, so that block is the one that asked, and the card
  // unfolds it.
  void OpenCard() {
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu));
    open.Choose("Routing Matrix");
    open.Window().Advance(0.1);
  }
  // Gives the block's first card in window coordinates, as the layout has it at this moment, or an
  // empty rectangle if there is none. Ask again after a zoom, scroll, drop or undo, as these move
  // the cards.
  IRECT OnCard(int block) {
    for (const OscCard& card : static_cast<OscPart&>(Card().Part(0)).Places().cards) {
      if (card.block == block) return Card().OnWindow(card.box);
    }
    return {};
  }
  // Takes the card 10 below its top and moves it a little before it goes to the target, so that
  // the hand is already dragging when it arrives. The caller works out the target before the
  // press, hence from the layout before the drop.
  void Drag(int block, float x, float y) {
    const IRECT from = OnCard(block);
    open.Window().Press(from.MidX(), from.T + 10);
    open.Window().MoveTo(from.MidX() + 30, from.T + 40);
    open.Window().MoveTo(x, y);
    open.Window().Release();
    open.Window().Advance(0.05);
  }
  template <class T>
  T* Find() {
    // Ends at the first match, so a control of this type must exist.
    for (int i = 0;; ++i) {
      if (auto* control = dynamic_cast<T*>(open.Graphics().GetControl(i))) return control;
    }
  }
  OpenVelmora open;
};

// Rest tries an item out, Choose keeps it. The two blocks start from different blends, 0 and 7, so
// that giving the same value back to both would show.
TEST_F(RoutingTest, ABlendIsHeardWhileTheMenuRestsOnIt) {
  Set(2, P::kBlend, 7);
  open.velmora.mPresetModified = false;
  const IRECT& button = Of(0, P::kBlend).GetRECT();
  // With Alt held the choice goes to the other blocks too, so block 2 takes the tried value 4 as
  // well.
  open.Window().Click(button.MidX(), button.MidY(), {.L = true, .A = true});
  open.Rest("Screen");
  EXPECT_EQ(Value(0, P::kBlend), 4);
  EXPECT_EQ(Value(2, P::kBlend), 4);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_EQ(Value(0, P::kBlend), 0);
  EXPECT_EQ(Value(2, P::kBlend), 7) << "each gets its own one back";
  EXPECT_FALSE(open.velmora.mPresetModified);

  open.Window().Click(button.MidX(), button.MidY());
  open.Choose("Fold");
  EXPECT_EQ(Value(0, P::kBlend), 22);
  EXPECT_EQ(Value(2, P::kBlend), 7);
  // The first undo takes back Fold. The second must reach the Set at the top of the test, which it
  // would not if the trial had left a step in between.
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(0, P::kBlend), 0);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(2, P::kBlend), 0) << "Escape left no step";
}

// A route shapes nothing until a kind of modulation is on, so the target is switched on by the
// press on AM or by the chosen blend, not by the route. One undo must take back the modulation and
// the switch together.
TEST_F(RoutingTest, WhoeverIsGivenAModulatorIsSwitchedOnInTheSameStep) {
  const auto send = [&](int block, const char* item) {
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu + block));
    open.Choose(item);
    open.Window().Advance(0.1);
  };
  const auto press = [&](int param) {
    const IRECT& box = Of(0, param).GetRECT();
    open.Window().Click(box.L + 20, box.MidY());
    open.Window().Advance(0.6);
  };
  // Block 0 is the modulator here, and OSC 2, which is block 1, is its target.
  send(0, "OSC 2");
  EXPECT_EQ(Value(1, P::kOscOn), 0) << "nothing shapes it yet";
  press(P::kAM);
  EXPECT_EQ(Value(1, P::kOscOn), 1);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Value(0, P::kAM), 0);
  EXPECT_EQ(Value(1, P::kOscOn), 0);
  open.Window().Advance(0.1);
  press(P::kBlend);
  open.Rest("Screen");
  EXPECT_EQ(Value(1, P::kOscOn), 0) << "it is only tried";
  open.Choose("Screen");
  EXPECT_EQ(Value(1, P::kOscOn), 1);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Value(0, P::kBlend), 0);
  EXPECT_EQ(Value(1, P::kOscOn), 0);
  // The AM and blend steps are undone already, so this one takes back the route and leaves the
  // history empty.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Value(0, P::kSendTo), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
}

// Block 0 shapes block 1 from the start. The test then tries each way to let block 1 answer: the
// menu, the switch, the blend, the wheel and a drop on the card. None may change a value.
TEST_F(RoutingTest, NoHandClosesACircleAndEachIsToldWhy) {
  // kSendTo holds one bit for each target, 1 << block, so 2 stands for OSC 2.
  Set(0, P::kSendTo, 2);
  Set(0, P::kDFM, 1);
  const std::string why = "Cannot Loop: OSC 1 and OSC 2 would feed each other, and both fall silent.";
  // Reads the hint first and then lets 5 seconds pass, so a second call tells whether it went by
  // itself. The overlay is found by its place, second from the end of the controls, and the cast
  // relies on that order.
  const auto told = [&] {
    IGraphics& g = open.Graphics();
    const std::string text =
        static_cast<controls::HintOverlay&>(*g.GetControl(g.NControls() - 2)).ShownText();
    open.Window().Advance(5);
    return text;
  };
  // The menu offers no target that would close one, as long as it would be heard at once.
  Set(1, P::kAM, 1);
  open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu + 1));
  open.Choose("OSC 1 (would loop)");
  EXPECT_EQ(Value(1, P::kSendTo), 0);
  open.Window().Key(iplug::kVK_ESCAPE);
  // With AM off the route back is allowed, as block 1 then shapes nothing. From here on a
  // modulation that is on is all the circle lacks.
  Set(1, P::kAM, 0);
  Set(1, P::kSendTo, 1);
  // Empty from here, so CanUndo tells whether a refused attempt has left a step.
  open.velmora.ClearHistory();

  const IRECT& am = Of(1, P::kAM).GetRECT();
  open.Window().Click(am.L + 20, am.MidY());
  open.Window().Advance(0.1);
  EXPECT_EQ(Value(1, P::kAM), 0);
  EXPECT_EQ(told(), why);
  EXPECT_EQ(told(), "") << "not for ever";

  const IRECT& blend = Of(1, P::kBlend).GetRECT();
  open.Window().Click(blend.MidX(), blend.MidY());
  // Not even the trial gets through: resting on the item must leave the blend at 0.
  open.Rest("Screen");
  EXPECT_EQ(Value(1, P::kBlend), 0);
  open.Choose("Screen");
  open.Window().Advance(0.1);
  EXPECT_EQ(Value(1, P::kBlend), 0);
  EXPECT_EQ(told(), why);
  open.Window().Wheel(blend.MidX(), blend.MidY(), 1);
  open.Window().Advance(0.1);
  EXPECT_EQ(Value(1, P::kBlend), 0);
  EXPECT_EQ(told(), why);
  EXPECT_FALSE(open.velmora.CanUndo());

  OpenCard();
  // An allowed drop switches kDFM on, as the test of dropped blocks below shows. Here that would
  // close the circle.
  Drag(1, OnCard(0).L + 10, OnCard(0).MidY());
  EXPECT_EQ(Value(1, P::kDFM), 0);
  EXPECT_EQ(told(), why);
  EXPECT_FALSE(open.velmora.CanUndo());
}

// The wheel turns over block 0 with Alt held, and block 7 is read to see that the notch reached
// the last block as well.
TEST_F(RoutingTest, ANotchForAllBlocksIsOneStep) {
  const IRECT& blend = Of(0, P::kBlend).GetRECT();
  for (int notch = 0; notch < 3; ++notch) {
    open.Window().Wheel(blend.MidX(), blend.MidY(), 1, {.A = true});
    open.Window().Advance(0.1);
  }
  EXPECT_EQ(Value(7, P::kBlend), 3);
  // The values seen before each undo are 3, 2 and 1, so an undo takes back one notch and no more.
  for (int notch = 3; notch > 0; --notch) {
    EXPECT_EQ(Value(7, P::kBlend), notch);
    EXPECT_TRUE(open.velmora.UndoParamChange());
  }
  EXPECT_FALSE(open.velmora.CanUndo());
}

// Heights are counted from the lower edge of the switch, since the fader opens below it.
TEST_F(RoutingTest, AGainFaderComesWithThePointerAndSwitchesOff) {
  Set(0, P::kAM, 1);
  const IRECT am = Of(0, P::kAM).GetRECT();
  const float x = am.L + 26, y = am.MidY();
  open.Window().MoveTo(x, y);
  // The fader opens once the pointer has rested on the switch.
  open.Window().Advance(0.3);
  open.Window().MoveTo(x, am.B + 30);  // the thumb, at 100 %
  open.Window().Press(x, am.B + 26);
  // 44 pixels down take about 10 from the gain. A pull is thus finer than a tap, which goes to
  // about 50 at + 52 in the finger test below.
  open.Window().MoveTo(x, am.B + 70);
  open.Window().Release();
  EXPECT_NEAR(Value(0, P::kAMGain), 90, 3);
  open.Window().Advance(1);
  open.Window().Click(x, am.B + 60);
  // The pair of clicks brings the gain back to 100, whatever the first of them did.
  open.Window().Click(x, am.B + 60);
  EXPECT_EQ(Value(0, P::kAMGain), 100);
  open.Window().Advance(1);
  open.Window().Click(x, am.B + 98);  // the cross
  EXPECT_EQ(Value(0, P::kAM), 0);
  const double knob = Value(0, P::kAMGain);
  open.Window().Advance(0.5);
  open.Window().Click(x, am.B + 60);
  EXPECT_EQ(Value(0, P::kAMGain), knob) << "it has gone";
}

// A finger can't hover. The tap that switches on therefore opens the fader too, and a tap on a
// switch that is on never switches it off here.
TEST_F(RoutingTest, AFingerTapsTheSwitchAndThenHasTheFader) {
  const IRECT am = Of(0, P::kAM).GetRECT();
  const float x = am.L + 26;
  // A touch number above 0 marks a finger.
  const IMouseMod finger{.L = true, .touch = 1};
  const auto tap = [&](float atX, float atY) {
    open.Window().Press(atX, atY, finger);
    open.Window().Advance(0.15);
    open.Window().Release(finger);
    open.Window().Advance(1);
  };
  tap(x, am.MidY());
  EXPECT_EQ(Value(0, P::kAM), 1);
  // The two gains just tell the passes apart; both expect 100. In the first, the fader closes and
  // the tap at + 52 finds nothing to move. In the second it opens again, and the tap after the
  // loop sets about 50.
  for (const double gain : {100.0, 50.0}) {  // on a switch that is on, a tap closes the fader and opens it
    tap(x, am.MidY());
    EXPECT_EQ(Value(0, P::kAM), 1);
    if (gain == 100) tap(x, am.B + 52);
    EXPECT_NEAR(Value(0, P::kAMGain), 100, 1);
  }
  tap(x, am.B + 52);
  EXPECT_NEAR(Value(0, P::kAMGain), 50, 6);
  tap(x + 100, am.B + 300);  // elsewhere
  tap(x, am.B + 80);
  EXPECT_NEAR(Value(0, P::kAMGain), 50, 6) << "it has gone";
}

// The button is held from the LFO tabs to the release, so the fader has to open under a drag and
// not just under a free pointer.
TEST_F(RoutingTest, ALinkThatIsCarriedOverTheSwitchFindsItsFader) {
  const IRECT am = Of(0, P::kAM).GetRECT();
  const IRECT link = blocks::LFOTabSelector::LayOut(
                         open.Graphics().GetControlWithTag(blocks::BlockTag::kLfoTabs)->GetRECT(), 0, 0)
                         .link;
  open.Window().Press(link.MidX(), link.MidY());
  open.Window().MoveTo(am.L + 26, am.MidY() + 50);
  // Resting on the switch opens the fader, and the way down then leads onto it. The link must end
  // at kAMGain and not at the switch.
  open.Window().MoveTo(am.L + 26, am.MidY());
  open.Window().Advance(0.3);
  open.Window().MoveTo(am.L + 26, am.B + 50);
  open.Window().Advance(0.1);
  open.Window().Release();
  EXPECT_TRUE(open.velmora.Links().Has(LinkSource::Lfo(0, 0), BlockParamIndex(0, P::kAMGain)));
}

// Block 1 shapes block 0 at first. The button on the line turns the route round, and what belongs
// to a role goes with it: the gain of 40 to the new modulator, the reverb send to the new carrier.
// A second press must bring both back.
TEST_F(RoutingTest, AButtonOnALineExchangesTheRolesAndBack) {
  Set(1, P::kOscOn, 1);
  Set(1, P::kAM, 1);
  Set(1, P::kAMGain, 40);
  Set(1, P::kSendTo, 1);
  // The send numbers of one pedal follow each other by block, so reverb + 1 is the same pedal for
  // block 1.
  const int reverb = FXSendParamNumber(9, 0);  // of the carrier, OSC 1
  open.velmora.GetParam(reverb)->Set(1);
  // Feels out the visible lines at half height, in steps of 8 pixels, until a point hits. It
  // returns right after the click, as the exchange may change the lines it walks over, and gives
  // false if nothing was hit.
  const auto press = [&] {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* lines = dynamic_cast<blocks::RouteLines*>(open.Graphics().GetControl(i));
      if (!lines || lines->IsHidden()) continue;
      const IRECT& box = lines->GetRECT();
      for (float x = box.L; x < box.R; x += 8) {
        if (!lines->IsHit(x, box.MidY())) continue;
        open.Window().Click(x, box.MidY());
        open.Window().Advance(0.6);
        return true;
      }
    }
    return false;
  };
  EXPECT_TRUE(press());
  EXPECT_EQ(Value(0, P::kSendTo), 2);
  EXPECT_EQ(Value(1, P::kSendTo), 0);
  EXPECT_EQ(Value(0, P::kAMGain), 40);
  EXPECT_EQ(open.Value(reverb + 1), 1) << "the pedals are for what is heard now";
  EXPECT_EQ(open.Value(reverb), 0);
  EXPECT_TRUE(press());
  EXPECT_EQ(Value(1, P::kSendTo), 1);
  EXPECT_EQ(Value(1, P::kAMGain), 40);
  EXPECT_EQ(open.Value(reverb), 1);
  EXPECT_EQ(open.Value(reverb + 1), 0);
}

// All keys share a pedal: a modulator in it would make noise of a chord.
TEST_F(RoutingTest, AModulatorLeavesItsPedalsUntilItIsHeardAgain) {
  constexpr int kDelay = 8, kReverb = 9;
  const int reverb = FXSendParamNumber(kReverb, 1), delay = FXSendParamNumber(kDelay, 1);
  for (int b = 0; b < 8; ++b) open.velmora.GetParam(FXSendParamNumber(kReverb, b))->Set(1);
  // Block 1 gets a level of its own, 0.5 against 1 for the others, so that giving back a
  // neighbour's level would fail.
  open.velmora.GetParam(reverb)->Set(0.5);
  Set(1, P::kOscOn, 1);
  open.velmora.ClearHistory();
  OpenCard();
  Drag(1, OnCard(0).MidX(), OnCard(0).MidY());
  ASSERT_EQ(Value(1, P::kSendTo), 1);
  EXPECT_EQ(open.Value(reverb), 0);
  EXPECT_EQ(open.Value(FXSendParamNumber(kReverb, 0)), 1);
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(reverb), 0.5);
  EXPECT_FALSE(open.velmora.CanUndo()) << "one step";
  open.velmora.RedoParamChange();
  EXPECT_EQ(open.Value(reverb), 0);
  open.velmora.SendParameterValueFromUI(delay, 1);  // this one is meant
  // A further change while block 1 is a modulator must not empty its pedals again, or the delay
  // set by hand would be lost.
  Set(1, P::kAM, 1);
  EXPECT_EQ(open.Value(delay), 1);
  // Without a target the block is heard again and gets its 0.5 back. The delay was not taken away
  // and stays as it is.
  Set(1, P::kSendTo, 0);
  EXPECT_EQ(open.Value(reverb), 0.5);
  EXPECT_EQ(open.Value(delay), 1);
}

// Takes one block through a first target, a second one, a change of target and none. The mask goes
// from 1 to 1 + 4 = 5, then to 8 for block 3 alone, then to 0.
TEST_F(RoutingTest, ABlockThatIsDroppedOntoAnotherOneShapesIt) {
  OpenCard();
  ASSERT_FALSE(Card().IsHidden());
  EXPECT_GT(OnCard(0).H(), 2 * OnCard(1).H()) << "the block that asked is unfolded";
  Drag(1, OnCard(0).MidX(), OnCard(0).MidY());
  EXPECT_EQ(Value(1, P::kSendTo), 1);
  EXPECT_EQ(Value(1, P::kDFM), 1);
  EXPECT_EQ(Value(1, P::kOscOn), 1);
  EXPECT_GT(OnCard(1).T, OnCard(0).B) << "it hangs below";
  // Its carrier can't feed it in turn.
  Drag(0, OnCard(1).L + 10, OnCard(1).MidY());
  // This refused drop leaves no step, or the undo values below would be shifted by one.
  EXPECT_EQ(Value(0, P::kSendTo), 0);
  // The left half adds a target, the right one replaces them all.
  Drag(1, OnCard(2).L + 10, OnCard(2).MidY());
  EXPECT_EQ(Value(1, P::kSendTo), 5);
  Drag(1, OnCard(3).R - 10, OnCard(3).MidY());
  EXPECT_EQ(Value(1, P::kSendTo), 8);
  // Free ground detaches.
  Drag(1, OnCard(1).MidX(), OnCard(1).B + 60);
  EXPECT_EQ(Value(1, P::kSendTo), 0);
  // One step each.
  for (const int sendTo : {8, 5, 1, 0}) {
    // Starting from 0, the undos give 8, 5, 1 and 0. The last one also takes back the kDFM that
    // came with the first drop.
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_EQ(Value(1, P::kSendTo), sendTo);
  }
  EXPECT_EQ(Value(1, P::kDFM), 0);
  open.Window().Advance(0.05);
  EXPECT_EQ(OnCard(1).T, OnCard(0).T) << "the card follows the undo";
}

// Walks over the card in a grid of 9 by 7 pixels and asks for a help text at each point. The route
// and AM are set first, so that the walk also meets a block that shapes another.
TEST_F(RoutingTest, HelpFindsATextEverywhereOnTheCard) {
  Set(1, P::kSendTo, 1);
  Set(1, P::kAM, 1);
  OpenCard();
  const RoutingPart& pedals = Card().Part(1);
  // Copied, since the click on the title changes the layout that the row comes from.
  const PedalRow reverb = static_cast<const PedalPart&>(pedals).Places().rows.back();
  for (int folds = 0; folds < 2; ++folds) {
    const IRECT box = Card().GetRECT();
    for (float y = box.T + 3; y < box.B; y += 7) {
      for (float x = box.L + 3; x < box.R; x += 9)
        ASSERT_NE(controls::HintOf(HelpTexts(), Card(), x, y), "") << x << " " << y;
    }
    const IRECT title = Card().OnWindow(reverb.Title());
    open.Window().Click(title.MidX(), title.MidY());
    open.Window().Advance(0.6);
    // Scrolls far down, so that the second pass meets other places than the first.
    open.Window().Wheel(box.MidX(), box.MidY(), -20);
    open.Window().Advance(1);
  }
}

TEST_F(RoutingTest, TheCardGoesToTheBlockThatHasAskedForIt) {
  static_cast<blocks::PluginScrollControl*>(open.Graphics().GetControlWithTag(blocks::BlockTag::kCanvas))
      ->NavigateAndFocusOsc(7);
  // Block 7 must be in view before its menu can be clicked, and this gives the canvas time to get
  // there.
  open.Window().Advance(1);
  open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu + 7));
  open.Choose("Routing Matrix");
  open.Window().Advance(0.1);
  const IRECT& area = Card().View().Area();
  EXPECT_GE(OnCard(7).L, area.L);
  EXPECT_LE(OnCard(7).R, area.R + 1);
}

TEST_F(RoutingTest, MenusOfTheCardAreHeardAndLeaveNoTrace) {
  OpenCard();
  const auto& places = static_cast<OscPart&>(Card().Part(0)).Places();
  // Both rows are measured once and used further down, so nothing in between may move the card.
  const IRECT wave = Card().OnWindow(places.cards[0].Row(kWaveRow));
  const IRECT blend = Card().OnWindow(places.cards[0].Row(kModulationRows));
  open.velmora.mPresetModified = false;
  open.Window().Click(wave.R - 20, wave.MidY());
  open.Rest("Noise");
  EXPECT_EQ(Value(0, P::kWaveform), 8);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_EQ(Value(0, P::kWaveform), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_FALSE(open.velmora.mPresetModified);
  open.Window().Click(blend.L + 20, blend.MidY());
  open.Rest("Fold");
  EXPECT_EQ(Value(0, P::kBlend), 22);
  // Fold was tried with 22 and Screen is kept with 4. One undo must go straight back to 0 and not
  // to 22.
  open.Choose("Screen");
  EXPECT_EQ(Value(0, P::kBlend), 4);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(Value(0, P::kBlend), 0);
  EXPECT_FALSE(open.velmora.CanUndo());

  // A wave to draw opens its editor, as in the block. It goes with the wave.
  const auto* editor = Find<blocks::CustomWaveEditor>();
  open.Window().Click(wave.R - 20, wave.MidY());
  open.Choose("Custom");
  EXPECT_FALSE(editor->IsHidden());
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_TRUE(editor->IsHidden());
}

// A sound in which all feed each other.
TEST_F(RoutingTest, EightBlocksInACircleFitOnTheCard) {
  // Each block sends to all but itself: for block 2 the mask is 255 - 4 = 251. Set is not held to
  // the rule that keeps a hand from closing a circle.
  for (int b = 0; b < 8; ++b) {
    Set(b, P::kDFM, 1);
    Set(b, P::kSendTo, 255 & ~(1 << b));
  }
  OpenCard();
  const auto& part = static_cast<OscPart&>(Card().Part(0));
  // A layout that followed each route through the circle would never end. It has to stop early and
  // still have at least as many cards as there are blocks.
  EXPECT_LT(part.Places().cards.size(), 64u);
  EXPECT_LT(part.Places().width, 10000);
  EXPECT_GE(part.Places().cards.size(), 8u);
}

// 24 moves of 10 pixels, 240 in all, take the gain from 100 to 50. They belong to one press and so
// make one step.
TEST_F(RoutingTest, AFaderOnTheCardIsPulledAsOneStep) {
  OpenCard();
  const auto& places = static_cast<OscPart&>(Card().Part(0)).Places();
  const IRECT gain = Card().OnWindow(places.cards[0].Row(kModulationRows + 1));
  open.Window().Press(gain.R - 10, gain.MidY());
  for (int i = 1; i <= 24; ++i) open.Window().MoveTo(gain.R - 10 - 10 * static_cast<float>(i), gain.MidY());
  open.Window().Release();
  EXPECT_NEAR(Value(0, P::kDFMGain), 50, 1);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(0, P::kDFMGain), 100);
  EXPECT_FALSE(open.velmora.UndoParamChange());
}

// The Set gives the undo something to take back. Tune at 0 shows that the undo worked, and kSendTo
// at 0 that the release over block 2 was no drop any more.
TEST_F(RoutingTest, AnUndoInTheMiddleOfADragEndsIt) {
  Set(1, P::kTune, 5);
  OpenCard();
  const IRECT from = OnCard(1), to = OnCard(2);
  open.Window().Press(from.MidX(), from.T + 10);
  open.Window().MoveTo(to.MidX(), to.MidY());
  open.velmora.UndoParamChange();
  open.Window().MoveTo(to.MidX() + 5, to.MidY());
  open.Window().Release();
  EXPECT_EQ(Value(1, P::kSendTo), 0);
  EXPECT_EQ(Value(1, P::kTune), 0);
}

// The fingers stand 200 apart and then 300, so the zoom must be 1.5 times the usual one.
TEST_F(RoutingTest, TwoFingersZoomTheCard) {
  OpenCard();
  const IMouseMod first{.L = true, .touch = 1}, second{.L = true, .touch = 2};
  open.Graphics().OnMouseDown(600, 500, first);
  open.Graphics().OnMouseDown(800, 500, second);
  open.Graphics().OnMouseMove(900, 500, second);
  EXPECT_NEAR(Card().ShownZoom(), 1.5 * RoutingMatrixOverlay::kUsualZoom, 0.03);
  open.Graphics().OnMouseUp(900, 500, second);
  open.Graphics().OnMouseUp(600, 500, first);
}

TEST_F(RoutingTest, ABlockThatIsHeldAtTheEdgeScrollsTheCard) {
  OpenCard();
  const IRECT from = OnCard(2), area = Card().View().Area();
  // Zooms in so that there is something to scroll. The card is measured again afterwards, as the
  // zoom moves it.
  for (int i = 0; i < 20; ++i) open.Window().Wheel(from.MidX(), from.MidY(), 1, {.C = true});
  const IRECT now = OnCard(1);
  open.Window().Press(now.MidX(), now.T + 10);
  open.Window().MoveTo(area.MidX(), area.MidY());
  // Comes from the middle, so that the wait begins here, 10 pixels from the edge. After 0.2
  // seconds nothing may have moved; after 0.7 the view must be more than 50 pixels further.
  open.Window().MoveTo(area.R - 10, area.MidY());
  const float before = Card().View().X();
  open.Window().Advance(0.2);
  EXPECT_EQ(Card().View().X(), before) << "it rests there first";
  open.Window().Advance(0.5);
  EXPECT_GT(Card().View().X(), before + 50);
  open.Window().Release();
}

TEST_F(RoutingTest, ControlAndWheelZoomAroundThePointer) {
  OpenCard();
  const IRECT before = OnCard(3);
  const float x = before.MidX(), y = before.MidY();
  // Enough notches to reach the end of the range, where the zoom has to stop. The way down gets
  // twice as many, as it starts from the upper end.
  for (int i = 0; i < 20; ++i) open.Window().Wheel(x, y, 1, {.C = true});
  EXPECT_FLOAT_EQ(Card().ShownZoom(), RoutingMatrixOverlay::kMostZoom);
  EXPECT_TRUE(OnCard(3).L < x && x < OnCard(3).R);
  for (int i = 0; i < 40; ++i) open.Window().Wheel(x, y, -1, {.C = true});
  EXPECT_FLOAT_EQ(Card().ShownZoom(), RoutingMatrixOverlay::kLeastZoom);
}

}  // namespace
}  // namespace editor
