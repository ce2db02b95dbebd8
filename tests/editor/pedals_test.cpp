/*
 * Works the pedal board in the instrument's window by mouse, keys and direct calls, and checks the
 * order of the effects, the sends of the blocks and the undo steps. The fixture holds a key and
 * opens the board, so every test starts with a sounding note and visible pedals. Many tests end by
 * asking CanUndo: false after the expected number of undos proves that a gesture left no further
 * steps behind.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "editor/open_window.h"
#include "editor/velmora/velmora_host.h"
#include "editor/velmora/velmora_pedals.h"
#include "instrument/effects/slots.h"
#include "pedals/pedal_body.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;

constexpr int kDelay = 8, kReverb = 9;

// The board in the instrument's window, under a held key.
struct PedalsTest : ::testing::Test {
  PedalsTest() {
    open.velmora.OnReset();
    open.Graphics().OnKeyDown({'A'});
    open.Play(0.23);
    PressEffects();
  }
  // A plain click opens the board or closes it. The half second afterwards gives the window time
  // to follow before a test looks for pedals.
  void PressEffects(IMouseMod mod = {.L = true}) {
    const IRECT& button = open.Graphics().GetControlWithTag(Tag::kEffects)->GetRECT();
    open.Window().Click(button.MidX(), button.MidY(), mod);
    open.Window().Advance(0.5);
  }
  // Null when the pedal isn't shown, which is how tests tell that the board is closed. Lift uses
  // the result unchecked, so it needs an open board.
  pedals::FXPedalBody* Body(int slot) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* body = dynamic_cast<pedals::FXPedalBody*>(open.Graphics().GetControl(i));
      if (body && !body->IsHidden() && body->Slot() == slot) return body;
    }
    return nullptr;
  }
  // Whether every buffer was heard.
  bool Sounds(double seconds) {
    const Sound sound = open.Play(seconds);
    bool heard = true;
    // Looks at the peak of each 512 frames on its own: a single quiet stretch fails, even if the
    // rest is loud.
    for (int64_t at = 0; at < sound.Frames(); at += 512) heard &= sound.Peak(at, at + 512) > 1e-4;
    return heard;
  }
  // Grabs the pedal near its top edge and moves it 8 to the right and 18 down. The button stays
  // down, so the caller has to release it or break off the drag.
  void Lift(int slot) {
    const IRECT& box = Body(slot)->GetRECT();
    open.Window().Press(box.MidX(), box.T + 12);
    open.Window().MoveTo(box.MidX() + 8, box.T + 30);
    open.Window().Advance(0.5);
  }
  const FXStages& Stages() const { return open.velmora.GetFXStages(); }

  OpenVelmora open;
  // Refers to the instrument in open, so it has to be declared after it.
  VelmoraPedals mServices{open.velmora};
};

TEST_F(PedalsTest, AReverbIsPutBesideTheDelayInOneStepWithoutAGap) {
  pedals::SetParam(open.velmora, FXSendParamNumber(kDelay, 0), 1);
  pedals::SetParam(open.velmora, FXSendParamNumber(kReverb, 0), 1);
  const FXStages before = Stages();
  Lift(kReverb);
  // Heard while the pedal is still in the hand.
  EXPECT_TRUE(Sounds(0.05));
  const IRECT& delay = Body(kDelay)->GetRECT();
  // Just below the delay's lower edge, which puts the reverb into the same inner list, after the
  // delay.
  open.Window().MoveTo(delay.MidX(), delay.B + 8);
  open.Window().Advance(0.5);
  open.Window().Release();
  EXPECT_EQ(Stages(), (FXStages{{0}, {1}, {7}, {kDelay, kReverb}}));
  EXPECT_TRUE(Sounds(0.58));
  open.velmora.UndoParamChange();
  EXPECT_EQ(Stages(), before);
  EXPECT_TRUE(Sounds(0.58));
  open.velmora.RedoParamChange();
  EXPECT_EQ(Stages().size(), 4u);
}

TEST_F(PedalsTest, PedalsComeAndGoUnderAHeldChordWithoutAGap) {
  for (const int key : {'D', 'G'}) open.Graphics().OnKeyDown({key});
  for (const int slot : {1, 3, kDelay, kReverb, 18})
    pedals::SetParam(open.velmora, FXSendParamNumber(slot, 0), 1);
  // Between these orders pedals change groups, drop out and come back, and the third has none at
  // all. The held notes must sound through each change.
  const FXStages orders[] = {
      {{1}, {kDelay}}, {{kDelay, 3}, {1}, {18}}, {}, {{kReverb}, {3}}, {{3, 1, 18, kReverb}}};
  for (const FXStages& stages : orders) {
    open.velmora.SetFXStages(stages);
    open.Window().Advance(0.1);
    EXPECT_TRUE(Sounds(0.23));
  }
}

TEST_F(PedalsTest, AnUndoTakesThePedalOutOfTheHand) {
  const FXStages before = Stages();
  pedals::SetParam(open.velmora, FXSendParamNumber(kReverb, 0), 1);
  open.velmora.mPresetModified = false;
  Lift(kReverb);
  // One undo takes back the send set above while the pedal is held. The move and release that
  // follow must neither change the order nor add a step.
  open.velmora.UndoParamChange();
  open.Window().MoveTo(300, 500);
  open.Window().Release();
  EXPECT_EQ(Stages(), before);
  EXPECT_EQ(open.Value(FXSendParamNumber(kReverb, 0)), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
  Lift(kReverb);
  open.Window().Key(kVK_ESCAPE);  // puts it back, and the next one closes the board
  open.Window().Release();
  EXPECT_EQ(Stages(), before);
  EXPECT_TRUE(Body(kReverb));
  open.Window().Key(kVK_ESCAPE);
  EXPECT_FALSE(Body(kReverb));
}

TEST_F(PedalsTest, ABlockIsSentThroughAPedalAndBackInOneStep) {
  pedals::FXPedalBody* delay = Body(kDelay);
  const IRECT all = pedals::FXPedalBody::SendsBox(delay->GetRECT(), false);
  open.Window().Click(all.L + 20, all.T - 9);
  // One click opens the sends of all eight blocks and raises the mix from 0 to 50. The single undo
  // below has to reverse all nine values.
  for (int block = 0; block < 8; ++block) EXPECT_EQ(open.Value(FXSendParamNumber(kDelay, block)), 1);
  EXPECT_EQ(open.Value(pedals::MixParamOf(kDelay)), 50);
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(FXSendParamNumber(kDelay, 7)), 0);
  EXPECT_EQ(open.Value(pedals::MixParamOf(kDelay)), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
}

// An effect on a block that only shapes others would change their tone.
TEST_F(PedalsTest, NobodyLetsModulatorsInButByHand) {
  constexpr int kModulator = 1, kBlender = 2, kHalfBlender = 3;
  const auto set = [&](int block, int param, double value) {
    pedals::SetParam(open.velmora, BlockParamIndex(block, param), value);
  };
  for (const int block : {kModulator, kBlender, kHalfBlender}) set(block, BlockParam::kSendTo, 1);
  set(kModulator, BlockParam::kDFM, 1);
  set(kBlender, BlockParam::kBlend, 2);
  set(kHalfBlender, BlockParam::kBlend, 0.5);
  // Writes one sign per block from block 0 on, a 1 for any open send. So "1--11111" means that
  // blocks 1 and 2 are kept out, while block 3 with its blend of 0.5 is let in.
  const auto sends = [&](int slot) {
    std::string on;
    for (int b = 0; b < 8; ++b) on += open.Value(FXSendParamNumber(slot, b)) > 0 ? '1' : '-';
    return on;
  };
  pedals::SwitchAllSends(mServices, open.velmora, kDelay);
  EXPECT_EQ(sends(kDelay), "1--11111");
  EXPECT_TRUE(pedals::HasAllSends(open.velmora, kDelay, mServices.HeardBlocks()));
  VelmoraHost(open.velmora).SetLink(LinkSource::Macro(0), pedals::MixParamOf(kReverb), 1);
  EXPECT_EQ(sends(kReverb), "1--11111");
  pedals::SetParam(open.velmora, pedals::MixParamOf(0), 3);
  pedals::LetInByMix(mServices, open.velmora, 0, 0);
  EXPECT_EQ(sends(0), "1--11111");
  // By hand the modulator does get in, and the other sends stay as they were.
  pedals::SwitchSend(mServices, open.velmora, 0, kModulator);
  EXPECT_EQ(sends(0), "11-11111");
  // Block 2 is still closed, yet this switches everything off instead of filling the gap, and the
  // modulator let in by hand goes too.
  pedals::SwitchAllSends(mServices, open.velmora, 0);
  EXPECT_EQ(sends(0), "--------");
}

TEST_F(PedalsTest, ASendThatIsPulledOpensThePedalUnlessItIsPulledBack) {
  const IRECT sends = pedals::FXPedalBody::SendsBox(Body(kDelay)->GetRECT(), false);
  const float x = sends.L + 15, y = sends.T + 8;
  const int send = FXSendParamNumber(kDelay, 0), mix = pedals::MixParamOf(kDelay);
  open.Window().Press(x, y);
  // Pulling up by 60 opens the send to about a quarter and the closed mix to 50 along with it.
  open.Window().MoveTo(x, y - 60);
  EXPECT_NEAR(open.Value(send), 0.25, 0.02);
  EXPECT_EQ(open.Value(mix), 50);
  // Now 20 below the start of the same drag: both values return to 0, and the release leaves
  // nothing to undo.
  open.Window().MoveTo(x, y + 20);
  EXPECT_EQ(open.Value(send), 0);
  EXPECT_EQ(open.Value(mix), 0);
  open.Window().Release();
  EXPECT_FALSE(open.velmora.CanUndo());

  open.Window().Press(x, y);
  open.Window().MoveTo(x, y - 60);
  open.Window().Release();
  EXPECT_EQ(open.Value(mix), 50);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(open.Value(mix), 0);
  EXPECT_FALSE(open.velmora.CanUndo()) << "one step";
}

// A macro that opens a pedal nobody feeds would be pulled in vain.
TEST_F(PedalsTest, ALinkOntoAClosedMixLetsTheBlocksIn) {
  VelmoraHost host(open.velmora);
  for (int slot = 0; slot < 10; ++slot) {
    SCOPED_TRACE(pedals::PedalTitle(slot));
    const int mix = pedals::MixParamOf(slot);
    ASSERT_EQ(open.Value(mix), 0);
    host.SetLink(LinkSource::Macro(0), mix, 1);
    EXPECT_TRUE(pedals::HasAllSends(open.velmora, slot));
    EXPECT_EQ(open.Value(mix), 0) << "the macro opens it";
    // The link exists by now, so setting it again with another depth must not reopen sends that
    // were closed by hand.
    pedals::SwitchAllSends(mServices, open.velmora, slot);
    host.SetLink(LinkSource::Macro(0), mix, 0.5);
    EXPECT_FALSE(pedals::HasAnySend(open.velmora, slot)) << "somebody has shut them out";
    // Three undos for three deeds: the second link, the closing of the sends, and the first link
    // with the sends it opened. This also leaves a clean start for the next slot.
    open.velmora.UndoParamChange();
    open.velmora.UndoParamChange();
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_FALSE(open.velmora.CanUndo()) << "one step";
  }
}

TEST_F(PedalsTest, TheButtonBypassesWithAltAndThenOnlyEndsThat) {
  PressEffects({.L = true, .A = true});
  EXPECT_TRUE(open.velmora.IsFXBypassed());
  EXPECT_TRUE(Body(kDelay));
  // With the bypass on, a plain click only ends it and leaves the board open. It takes another
  // click to close the board.
  PressEffects();
  EXPECT_FALSE(open.velmora.IsFXBypassed());
  EXPECT_TRUE(Body(kDelay));
  PressEffects();
  EXPECT_FALSE(Body(kDelay));
}

}  // namespace
}  // namespace editor
