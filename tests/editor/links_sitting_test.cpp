/*
 * Makes links from macros and other sources to knobs, by pulling the handle, in the matrix or
 * directly, and checks the stored links, the rings, the sound and the undo steps. PullLinkTo()
 * presses the handle and moves to a place that KnobOf() found, and the test itself decides when to
 * let go. Places are looked up again after the view has changed, as a knob may have moved or
 * become reachable. Brightness() judges the sound where a stored number wouldn't show that a link
 * is heard.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "controls/control.h"
#include "controls/rings.h"
#include "editor/open_window.h"
#include "editor/services/tags.h"
#include "editor/velmora/velmora_host.h"
#include "instrument/links/link_model.h"
#include "instrument/links/link_rules.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;
using P = BlockParam;

constexpr LinkSource kMacro = LinkSource::Macro(0);
constexpr int kCutoff = BlockParamIndex(0, P::kCutoff), kMacroParam = GlobalParam::kMacro;

struct LinksSitting : testing::Test {
  LinksSitting() {
    open.velmora.OnReset();
    window.Advance(0.1);
  }
  // Finds a visible control that takes a link for this very parameter. An empty rectangle means
  // that no such knob is within reach, which some tests expect.
  IRECT KnobOf(int param) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* control = open.Graphics().GetControl(i)->As<controls::Control>();
      if (control && !control->IsHidden() && control->GetParamIdx() == param &&
          control->TakesLink(0, 0) == param)
        return control->LinkPlace();
    }
    return {};
  }
  IRECT Handle() { return open.Graphics().GetControlWithTag(Tag::kMacroLink)->GetRECT(); }
  // Leaves the button down, so the caller can move on, undo or release.
  void PullLinkTo(const IRECT& place) {
    window.Press(Handle().MidX(), Handle().MidY());
    window.MoveTo(place.MidX(), place.MidY());
  }
  // Takes the value in the parameter's own units, such as 1000 for a cutoff, and sends it
  // normalized.
  void Set(int param, double value) {
    open.velmora.SendParameterValueFromUI(param, open.velmora.GetParam(param)->ToNormalized(value));
  }

  OpenVelmora open;
  // Refers into open, which therefore has to be declared before it.
  HeadlessWindow& window = open.Window();
};

// The ring of a knob says what the sound adds to it.
TEST_F(LinksSitting, RingsFollowWhatTheSoundFollows) {
  const VelmoraHost host(open.velmora);
  // Throws when the knob has no ring, which fails the test.
  const auto ring = [&](int param) { return static_cast<double>(controls::RingsOf(host, param).at(0).live); };
  Set(BlockParamIndex(0, P::kOscOn), 0);
  Set(BlockParamIndex(1, P::kOscOn), 1);
  // Velocity 127 is the full amount, so a link of 0.5 gives a ring of 0.5. The live macro value is
  // then about 1, hence the factor 2.
  open.velmora.SetLink(LinkSource::Performance(2 /* velocity */), kMacroParam, 0.5);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 127));
  open.Play(0.3);
  EXPECT_NEAR(2 * ring(kMacroParam), open.velmora.GetLiveMacroValue(0), 0.01) << "OSC 1 is off";
  EXPECT_NEAR(ring(kMacroParam), 0.5, 0.01);

  const int volume = BlockParamIndex(1, P::kVolume);
  open.velmora.SetLink(LinkSource::Performance(kFirstOutputSource + 1), volume, 1);
  open.Play(0.5);
  // The ring holds what is added to the knob's own position. The link adds no more than is left:
  // with the knob at 0.7 the ring would end at 0.3.
  const double end = open.velmora.GetParam(volume)->GetNormalized() + ring(volume);
  EXPECT_NEAR(end, 1, 0.01) << "it turns itself up as far as its knob goes";
}

// How bright it is in half a second: the loudness of its differences against its own.
double Brightness(Velmora& velmora) {
  Listen(velmora, 0.54);  // as long as it takes to move there
  const std::vector<double> heard = Listen(velmora, 0.54).left;
  // The quotient doesn't depend on loudness: a steady level gives 0, a signal that flips its sign
  // at each sample nearly 2. The tiny addend keeps silence from dividing by zero.
  double sound = 0, differences = 0;
  for (size_t i = 1; i < heard.size(); ++i) {
    sound += heard[i] * heard[i];
    differences += std::pow(heard[i] - heard[i - 1], 2);
  }
  return std::sqrt(differences / (sound + 1e-12));
}

TEST_F(LinksSitting, AMacroIsPulledOntoTheCutoffUndoneAndKept) {
  Set(BlockParamIndex(0, P::kWaveform), 2);
  Set(BlockParamIndex(0, P::kFilterType), 1);
  Set(kCutoff, 1000);
  open.Graphics().OnKeyDown({'A'});
  const double closed = Brightness(open.velmora);
  // From here on the history holds just the pull, the turn of the macro and the change of the
  // amount, which are undone below in reverse order.
  open.velmora.ClearHistory();

  PullLinkTo(KnobOf(kCutoff));
  window.Release();
  window.Advance(0.3);
  EXPECT_EQ(open.velmora.Links().Get(kMacro, kCutoff), 1);

  const IRECT macro = KnobOf(kMacroParam), cutoff = KnobOf(kCutoff);
  // The strip beside the knob is still open.
  const float dialX = cutoff.MidX() + cutoff.W() / 2 + 25, dialY = cutoff.MidY() + 0.35f * cutoff.H();
  window.Press(macro.MidX(), macro.MidY());
  window.MoveTo(macro.MidX(), macro.MidY() - 240);
  window.Release();
  const double opened = Brightness(open.velmora);
  EXPECT_GT(opened, 1.2 * closed);

  window.MoveTo(dialX - 10, dialY);
  window.Advance(0.4);
  window.Press(dialX, dialY);
  // 120 down takes off a quarter, from 1 to 0.75.
  window.MoveTo(dialX, dialY + 120);
  window.Release();
  EXPECT_NEAR(open.velmora.Links().Get(kMacro, kCutoff), 0.75, 1e-3);

  open.velmora.UndoParamChange();
  EXPECT_EQ(open.velmora.Links().Get(kMacro, kCutoff), 1);
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(kMacroParam), 0);
  open.velmora.UndoParamChange();
  EXPECT_FALSE(open.velmora.Links().Has(kMacro, kCutoff));
  for (int i = 0; i < 3; ++i) open.velmora.RedoParamChange();
  EXPECT_NEAR(open.velmora.Links().Get(kMacro, kCutoff), 0.75, 1e-3);

  const double kept = Brightness(open.velmora);
  IByteChunk saved;
  ASSERT_TRUE(open.velmora.SerializeState(saved));
  // A second instance proves that the link is in the saved state and not just in the running one.
  // It needs a note of its own, as Brightness() only listens.
  Velmora again{InstanceInfo{}};
  again.OnReset();
  ASSERT_GT(again.UnserializeState(saved, 0), 0);
  again.SendMidiMsgFromUI(IMidiMsg::NoteOn(48, 100));
  EXPECT_NEAR(Brightness(again), kept, 0.05 * kept);
}

TEST_F(LinksSitting, AFarTargetComesWhenTheLinkIsHeldAtTheEdge) {
  const int far = BlockParamIndex(7, P::kCutoff);
  PullLinkTo(IRECT::Around(900, 700, 2, 2));
  const IRECT& canvas = open.Graphics().GetControlWithTag(blocks::BlockTag::kCanvas)->GetRECT();
  // Held 30 from the right edge of the canvas with the button down. After 0.2 seconds the knob of
  // block 7 is still out of reach; after 12 more it must have come into view.
  window.MoveTo(canvas.R - 30, 700);
  window.Advance(0.2);
  EXPECT_TRUE(KnobOf(far).Empty());
  window.Advance(12);
  const IRECT knob = KnobOf(far);
  ASSERT_FALSE(knob.Empty());
  window.MoveTo(knob.MidX(), knob.MidY());
  window.Release();
  EXPECT_TRUE(open.velmora.Links().Has(kMacro, far));
}

// The knobs that it moves lie below the card, and none of its edges leads there.
TEST_F(LinksSitting, NoLinesLeadOverTheSong) {
  for (const int block : {0, 7}) open.velmora.SetLink(kMacro, BlockParamIndex(block, P::kCutoff), 1);
  const IControl& button = *open.Graphics().GetControlWithTag(Tag::kSong);
  const auto picture = [&] {
    window.Advance(1);
    // Copied, since the window's surface is drawn on while the next picture comes about.
    Surface copy(window.shown.Width(), window.shown.Height());
    copy.Copy(window.shown, window.shown.Bounds());
    return copy;
  };
  // Compares one row of pixels with the mouse away and with it on the handle. The first check,
  // before the song opens, shows that lines do cross this row, so finding none afterwards means
  // something.
  const auto hasLines = [&] {
    window.MoveTo(2, 2);
    const Surface before = picture();
    window.MoveTo(Handle().MidX(), Handle().MidY());
    const Surface after = picture();
    const int y = 250;  // below the hint of the handle
    for (int x = 0; x < before.Width(); ++x) {
      if (before.At(x, y) != after.At(x, y)) return true;
    }
    return false;
  };
  EXPECT_TRUE(hasLines());
  window.Click(button);
  EXPECT_FALSE(hasLines());
}

TEST_F(LinksSitting, AMacroReachesAPedalOnTheBoard) {
  window.Click(*open.Graphics().GetControlWithTag(Tag::kEffects));
  window.Advance(1);
  const int knob = kVelmoraPedalKnobs[0].first + 1;
  const IRECT place = KnobOf(knob);
  // An empty place would send the pull to the corner of the window instead of a knob.
  ASSERT_FALSE(place.Empty());
  PullLinkTo(place);
  window.Release();
  EXPECT_TRUE(open.velmora.Links().Has(kMacro, knob));
}

TEST_F(LinksSitting, AnUndoEndsWhatIsInHandAndTheNextOneWorks) {
  Set(kMacroParam, 0.5);
  PullLinkTo(KnobOf(kCutoff));
  // One undo does two things: the pull ends without a link, and the macro goes back from 0.5 to 0.
  window.Key('Z', {.C = true});
  window.Release();
  EXPECT_TRUE(open.velmora.Links().List().empty());
  EXPECT_EQ(open.Value(kMacroParam), 0);

  open.velmora.SetLink(kMacro, kCutoff, 0.5);
  window.Advance(0.1);
  const IRECT cutoff = KnobOf(kCutoff);
  const float x = cutoff.MidX() + cutoff.W() / 2 + 15, y = cutoff.MidY() + 0.35f * cutoff.H();
  window.MoveTo(x, y);
  window.Advance(0.4);
  window.Press(x + 10, y);
  window.MoveTo(x + 10, y - 100);
  EXPECT_TRUE(window.cursorHidden);
  // The drag is taken back to 0.5 and the cursor returns, but the link stays. Only the next undo
  // removes it, as SetLink() was a step of its own.
  window.Key('Z', {.C = true});
  EXPECT_FALSE(window.cursorHidden);
  window.Release();
  EXPECT_EQ(open.velmora.Links().Get(kMacro, kCutoff), 0.5);
  window.Key('Z', {.C = true});
  EXPECT_TRUE(open.velmora.Links().List().empty());
}

TEST_F(LinksSitting, AMacroJoinsAnotherOneAndGoesAlone) {
  open.velmora.SetLink(LinkSource::Macro(1), kCutoff, 0.3);
  // The same pull twice: the first makes the link with 1, the second takes it back to 0. The other
  // macro's 0.3 must survive both.
  for (const double amount : {1, 0}) {
    PullLinkTo(KnobOf(kCutoff));
    window.Release();
    EXPECT_EQ(open.velmora.Links().Get(kMacro, kCutoff), amount);
    EXPECT_EQ(open.velmora.Links().Get(LinkSource::Macro(1), kCutoff), 0.3);
  }
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.velmora.Links().Get(kMacro, kCutoff), 1);
}

TEST_F(LinksSitting, EscapeEndsTheClickModeAndTheNextClickTurnsKnobsAgain) {
  // A click on the handle without a pull starts a link too. After Escape, a drag on the knob must
  // turn it and link nothing.
  window.Click(Handle().MidX(), Handle().MidY());
  window.Key(kVK_ESCAPE);
  const IRECT cutoff = KnobOf(kCutoff);
  window.Press(cutoff.MidX(), cutoff.MidY());
  window.MoveTo(cutoff.MidX(), cutoff.MidY() + 100);
  window.Release();
  EXPECT_TRUE(open.velmora.Links().List().empty());
  EXPECT_LT(open.Value(kCutoff), 15000);
}

TEST_F(LinksSitting, TheMatrixPullsRemovesAndAddsInOneStepEach) {
  open.velmora.SetLink(kMacro, kCutoff, 0.5);
  open.velmora.SetLink(LinkSource::Lfo(0, 1), kCutoff, 0.5);
  open.velmora.ClearHistory();
  window.Click(*open.Graphics().GetControlWithTag(Tag::kLinkMatrix));
  window.Advance(0.2);
  const IControl& card = *open.Graphics().GetControlWithTag(Tag::kLinksCard);
  ASSERT_FALSE(card.IsHidden());
  // Places inside the card are worked out from its middle, so a change to the matrix layout has to
  // be followed here.
  const float top = card.GetRECT().MidY() - 310 + 45 + 16, left = card.GetRECT().MidX() - 430 + 18;
  const float row = top + 28 + 17, fader = left + 0.24f * 814 + 100;
  window.Press(fader, row);
  // 60 to the right adds 0.1.
  window.MoveTo(fader + 60, row);
  window.Release();
  EXPECT_NEAR(open.velmora.Links().Get(kMacro, kCutoff), 0.6, 1e-3);
  window.Advance(1);
  window.Click(left + 814 - 14, row);  // the cross
  EXPECT_FALSE(open.velmora.Links().Has(kMacro, kCutoff));
  window.Advance(0.1);
  window.Click(card.GetRECT().MidX(), top + 28 + 14);  // adds a link of a macro
  window.Advance(0.3);
  open.Rest("Macro 3");
  window.Advance(0.5);
  open.Rest("OSC 1");
  window.Advance(0.5);
  open.Choose("Cutoff");
  // The menu counts from 1 and the sources from 0, so "Macro 3" is Macro(2). A new link starts at
  // 1.
  EXPECT_EQ(open.velmora.Links().Get(LinkSource::Macro(2), kCutoff), 1);
  int steps = 0;
  while (open.velmora.UndoParamChange()) ++steps;
  // The fader, the cross and the added link make one step each. The two links set up at the start
  // were cleared from the history.
  EXPECT_EQ(steps, 3);
  window.Key(kVK_ESCAPE);
  EXPECT_TRUE(card.IsHidden());
}

}  // namespace
}  // namespace editor
