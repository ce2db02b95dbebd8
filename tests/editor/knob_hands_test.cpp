/*
 * Works the whole editor window as a hand would and checks what that did to parameters, links,
 * undo steps and pixels. The tests find a control by its parameter or tag, press or pull at places
 * worked out from its rectangle, and read the result back from the plugin or from the drawn
 * picture. Time passes only when a test says so: window.Advance lets movements end and keeps
 * separate clicks from becoming a double click, while open.Play runs the sound.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "blocks/canvas/scroll_control.h"
#include "blocks/lfo/lfo_tabs.h"
#include "controls/control.h"
#include "controls/links/mod_intensity_overlay.h"
#include "editor/open_window.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/arpeggiator/arp_settings.h"
#include "pedals/pedal_table.h"
#include "pedals/shelf.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;
using blocks::PluginScrollControl;
using P = BlockParam;

// Whatever looks as if it could be pulled or pressed does what it looks like.
struct KnobHands : testing::Test {
  KnobHands() {
    open.velmora.OnReset();
    window.Advance(0.1);
    // Drops undo steps left by the setup, so that CanUndo speaks only of what the test did.
    open.velmora.ClearHistory();
  }
  // Searches from the last control to the first, because later ones lie on top, and passes over
  // hidden ones. It throws when nothing is found, as callers get a reference.
  IControl& Shown(int param) {
    for (int i = open.Graphics().NControls() - 1; i >= 0; --i) {
      IControl* control = open.Graphics().GetControl(i);
      if (control->GetParamIdx() == param && !control->IsHidden()) return *control;
    }
    throw std::runtime_error("no control shows parameter " + std::to_string(param));
  }
  // The tag must belong to an attached control, since the pointer is used without a look at it.
  IControl& Tagged(int tag) { return *open.Graphics().GetControlWithTag(tag); }
  controls::ModIntensityOverlay& Depths() {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      if (auto* depths = dynamic_cast<controls::ModIntensityOverlay*>(open.Graphics().GetControl(i)))
        return *depths;
    }
    throw std::runtime_error("there are no dials of depths");
  }
  PluginScrollControl& Canvas() {
    return static_cast<PluginScrollControl&>(Tagged(PluginScrollControl::kTag));
  }
  // Pulls slowly, as a hand does.
  void Pull(float x, float y, float dX, float dY, IMouseMod mod = {.L = true}) {
    window.Press(x, y, mod);
    for (int i = 1; i <= 10; ++i) {
      // Each place is worked out from the start and not added to the last one, so the tenth move
      // ends exactly at x + dX, y + dY.
      window.MoveTo(x + dX * static_cast<float>(i) / 10, y + dY * static_cast<float>(i) / 10, mod);
      window.Advance(0.02);
    }
    window.Release(mod);
    window.Advance(0.02);
  }
  // Gives the first 30 px of a tab's label. The layout depends on which tab is open, so shown has
  // to match what the editor shows at that moment.
  IRECT Lfo(int tab, int shown) {
    return blocks::LFOTabSelector::LayOut(Tagged(blocks::BlockTag::kLfoTabs).GetRECT(), tab, shown)
        .label.FromLeft(30);
  }

  // Given both ends of both chunks, std::equal also compares their lengths, so a shorter chunk is
  // never read past its end.
  static bool IsSame(const IByteChunk& a, const IByteChunk& b) {
    return std::equal(a.GetData(), a.GetData() + a.Size(), b.GetData(), b.GetData() + b.Size());
  }

  OpenVelmora open;
  // Bound to open while the fixture is built, so it has to be declared after it.
  HeadlessWindow& window = open.Window();
};

TEST_F(KnobHands, KnobsWithASwitchOnTheirCapTurnByTheMiddle) {
  const struct {
    int knob, cap;
  } kCases[] = {{P::kTune, P::kSnapTune}, {P::kOctave, P::kSnapOctave}, {P::kGlissando, P::kSmartGlide}};
  for (const auto& [knob, cap] : kCases) {
    const IRECT place = Shown(cap).GetRECT();
    const double value = open.Value(knob), isOn = open.Value(cap);
    // The pull starts on the switch, yet it has to turn the knob and leave the switch alone.
    Pull(place.MidX(), place.MidY(), 0, -200);
    const double turned = open.Value(knob);
    EXPECT_NE(turned, value);
    EXPECT_EQ(open.Value(cap), isOn);
    // The ten moves of a pull must make one undo step: a single undo brings the old value back and
    // leaves nothing more to undo.
    open.velmora.UndoParamChange();
    EXPECT_EQ(open.Value(knob), value) << "one step";
    EXPECT_FALSE(open.velmora.CanUndo());

    // The pause keeps this click apart from the press before it; together they could pass for a
    // double click.
    window.Advance(1);
    window.Click(place.MidX(), place.MidY());
    EXPECT_NE(open.Value(cap), isOn);
    window.Advance(1);
    open.velmora.UndoParamChange();
    EXPECT_EQ(open.Value(cap), isOn);

    Pull(place.MidX(), place.MidY(), 0, -200);
    window.Advance(1);
    // No time passes between these two clicks, so they are a double click, which resets the knob.
    // The switch must end as it was, and the reset is a step of its own: undoing it leads to the
    // turned value, not to the one before the pull.
    window.Click(place.MidX(), place.MidY());
    window.Click(place.MidX(), place.MidY());
    EXPECT_EQ(open.Value(knob), value);
    EXPECT_EQ(open.Value(cap), isOn);
    open.velmora.UndoParamChange();
    EXPECT_EQ(open.Value(knob), turned);
    open.velmora.ClearHistory();
  }
}

TEST_F(KnobHands, AnLfoIsPulledByItsNameAndAPressOnlyShowsIt) {
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  // The first round uses the mouse, the second a touch with finger 5. Both do the same pull, so
  // the link made by the first is taken away by the second.
  for (const uint64_t finger : {0u, 5u}) {
    // The first press opened tab 1, hence the different layout in the second round.
    const IRECT name = Lfo(1, finger == 0 ? 0 : 1), knob = Shown(cutoff).GetRECT();
    window.Press(name.MidX(), name.MidY(), {.L = true, .touch = finger});
    window.Advance(0.2);
    window.MoveTo(knob.MidX(), knob.MidY(), {.L = true, .touch = finger});
    window.Release({.L = true, .touch = finger});
    EXPECT_EQ(open.velmora.Links().Has(LinkSource::Lfo(0, 1), cutoff),
              finger == 0);  // the second one unlinks
    window.Advance(1);
  }
  // Here the tab is clicked and let go before the knob is clicked. If the click had picked the LFO
  // up, the second one would leave a link.
  const IRECT last = Lfo(3, 1);
  window.Click(last.MidX(), last.MidY());
  const IRECT knob = Shown(cutoff).GetRECT();
  window.Click(knob.MidX(), knob.MidY());
  EXPECT_TRUE(open.velmora.Links().List().empty());
}

TEST_F(KnobHands, WithAltLatchedTabsAndTitlesWorkAndAPullMovesTheCanvas) {
  // Alt stays on for the rest of the test, though none of the presses below carries it.
  window.Click(Tagged(Tag::kAlt));
  const blocks::CanvasView& view = Canvas().View();
  const IRECT tabs = view.BlockStrip(), sections = view.SectionStrip();
  // There are eight tabs of equal width, so 5.5 / 8 is the middle of the one with index 5.
  window.Click(tabs.L + tabs.W() * 5.5f / 8, tabs.MidY());
  window.Advance(3);
  EXPECT_EQ(Canvas().CurrentBlock(), 5);
  window.Click(sections.MidX(), sections.T + 0.5f * sections.H());
  window.Advance(3);
  EXPECT_EQ(Canvas().CurrentSection(), 2);
  Canvas().NavigateAndFocusSection(0);
  Canvas().NavigateAndFocusOsc(0);
  window.Advance(3);

  // The title of the first block's filter.
  const auto title = [&] { return view.ToWindow({5, 680, 47, 700}); };
  const float y = view.y;
  // The title follows the hand: 100 px up moves the view 100 down. It must not count as a click,
  // which would zoom in. The title is then somewhere else, which is why its place is worked out
  // anew at each use.
  Pull(title().MidX(), title().MidY(), 0, -100);
  window.Advance(2);
  EXPECT_NEAR(view.y, y + 100, 2);
  EXPECT_FALSE(view.IsZoomed());
  window.Click(title().MidX(), title().MidY());
  EXPECT_TRUE(view.IsZoomed());
  window.Key(kVK_ESCAPE);
  EXPECT_FALSE(view.IsZoomed());
}

TEST_F(KnobHands, ASlideOverTheBlendButtonCountsItsWay) {
  const int blend = BlockParamIndex(0, P::kBlend);
  const IRECT button = Shown(blend).GetRECT();
  // One slide arrives as many small wheel moves. Each is too small for a step, but 40 times 0.05
  // makes 2, and the value must end there instead of jumping at every move or staying put.
  for (int i = 0; i < 40; ++i) {
    window.Wheel(button.MidX(), button.MidY(), 0.05f);
    window.Advance(0.01);
  }
  EXPECT_EQ(open.Value(blend), 2);
  window.Advance(1);
  window.Wheel(button.MidX(), button.MidY(), -1);
  EXPECT_EQ(open.Value(blend), 1);
}

TEST_F(KnobHands, TwoQuickRightClicksLeaveAStepAsItIs) {
  const int pitch = BlockParamIndex(0, P::kArpPitch);
  Canvas().NavigateAndFocusSection(4);
  window.Advance(3);
  // The UI call takes a value from 0 to 1, so the 7 is normalized first.
  open.velmora.SendParameterValueFromUI(pitch, open.velmora.GetParam(pitch)->ToNormalized(7));
  const IRECT grid = Canvas().View().ToWindow({5, 1474, 515, 1598});
  // The clicks come with no time between them, as a double click would. If they were taken for a
  // reset, the 7 would be gone.
  for (int i = 0; i < 2; ++i) window.Click(grid.L + 30, grid.T + 70, {.R = true});
  EXPECT_EQ(open.Value(pitch), 7);
}

TEST_F(KnobHands, NotesAreMarkedInAllBlocksWithAlt) {
  Canvas().NavigateAndFocusSection(3);
  window.Advance(3);
  window.Click(Tagged(blocks::BlockTag::kShowNotes).GetRECT().L + 20,
               Tagged(blocks::BlockTag::kShowNotes).GetRECT().MidY(), {.L = true, .A = true});
  // Counts in the plugin's own data, so the check doesn't depend on which block is in sight.
  const auto marked = [&] {
    const auto& blocks = open.velmora.mDetails->blocks;
    return std::count_if(blocks.begin(), blocks.end(), [](const auto& block) { return block.noteHighlight; });
  };
  EXPECT_EQ(marked(), 8);
  // One click changed eight blocks, and one undo has to take all of them back.
  open.velmora.UndoParamChange();
  EXPECT_EQ(marked(), 0);
}

TEST_F(KnobHands, EscapePutsBackAStrokeAndKeepsTheCard) {
  const int wave = BlockParamIndex(0, P::kWaveform);
  open.velmora.SendParameterValueFromUI(wave, open.velmora.GetParam(wave)->ToNormalized(7));
  // Tells the controls about the new wave; false says that 7 is the plain value and not a
  // normalized one.
  open.velmora.SendParameterValueFromDelegate(wave, 7, false);
  window.Advance(0.1);
  window.Click(Tagged(blocks::BlockTag::kEditWave));
  window.Advance(0.1);
  // From here on CanUndo can only be true because of the stroke.
  open.velmora.ClearHistory();
  IByteChunk before, meanwhile, after;
  ASSERT_TRUE(open.velmora.SerializeState(before));
  const float middle = static_cast<float>(open.Graphics().Height()) / 2;
  window.Click(50, 185);  // the pencil
  window.Press(300, middle);
  for (int i = 0; i < 20; ++i) {
    window.MoveTo(300 + 20 * static_cast<float>(i), middle - 100);
    window.Advance(0.02);
  }
  // Proves that the pencil really drew. Without this, a pencil that does nothing would pass the
  // comparison at the end.
  ASSERT_TRUE(open.velmora.SerializeState(meanwhile));
  EXPECT_FALSE(IsSame(before, meanwhile));
  // The button is still down here. Escape must restore the wave and also end the stroke, so that
  // the move and the release that follow draw nothing and leave no undo step.
  EXPECT_TRUE(window.Key(kVK_ESCAPE));
  window.MoveTo(800, middle + 50);
  window.Advance(0.1);
  window.Release();
  window.Advance(0.1);
  EXPECT_FALSE(open.velmora.CanUndo());
  ASSERT_TRUE(open.velmora.SerializeState(after));
  EXPECT_TRUE(IsSame(before, after));
  EXPECT_TRUE(window.Key(kVK_ESCAPE)) << "the card was still open";
  // With the card closed there is nothing left for Escape to do, so the key isn't taken.
  EXPECT_FALSE(window.Key(kVK_ESCAPE));
}

TEST_F(KnobHands, EscapePutsBackAFaderOfTheMatrixAndKeepsTheCard) {
  const LinkSource macro = LinkSource::Macro(0);
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  open.velmora.SetLink(macro, cutoff, 0.25);
  open.velmora.ClearHistory();
  window.Click(Tagged(Tag::kLinkMatrix));
  window.Advance(0.1);
  // The first link's fader: right of its name, in the first row.
  const IRECT& card = Tagged(Tag::kLinksCard).GetRECT();
  // Follows the card's layout by hand: a panel 860 wide in the middle, its margins, a name column
  // of 0.24 of 814 px, then an eighth of 814 into the fader. That is about 107 px left of the
  // middle. A change to the layout has to be repeated here and in y.
  const float x = card.MidX() - 430 + 14 + 4 + 0.24f * 814 + 8 + 0.125f * 814;
  // The panel is 620 high, or 20 less than the card where that is smaller; the row lies 106 px
  // below its top.
  const float y = card.MidY() - std::min(card.H() - 20, 620.f) / 2 + 45 + 8 + 8 + 28 + 17;
  window.Press(x, y);
  window.MoveTo(x + 150, y);
  window.Advance(0.05);
  // 150 px add 0.25 to the 0.25 set above, so 600 px stand for a whole 1.
  EXPECT_NEAR(open.velmora.Links().Get(macro, cutoff), 0.5, 1e-3);
  EXPECT_TRUE(window.Key(kVK_ESCAPE));
  // The hand moves on after Escape, and this must not write a new depth. The old one is then
  // compared exactly, as it is put back and not pulled back.
  window.MoveTo(x + 50, y);
  window.Release();
  EXPECT_EQ(open.velmora.Links().Get(macro, cutoff), 0.25);
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_FALSE(Tagged(Tag::kLinksCard).IsHidden());
}

TEST_F(KnobHands, AResetLeadsBackToTheBlockThatPlays) {
  // Starts at the last block, so that block 0 can only be current because the reset led there.
  Canvas().NavigateAndFocusOsc(7);
  window.Advance(3);
  EXPECT_EQ(Canvas().CurrentBlock(), 7);
  window.Click(Tagged(Tag::kReset));
  window.Advance(3);
  EXPECT_EQ(Canvas().CurrentBlock(), 0);
}

TEST_F(KnobHands, TheLineBelowTheStepsFollowsWhatMovesThem) {
  Canvas().NavigateAndFocusSection(4);
  window.Advance(3);
  const IRECT grid = Canvas().View().ToWindow({5, 1474, 515, 1604});
  // Reads one row of pixels, 4 px above the lower edge of the grid, after giving the window time
  // to draw.
  const auto line = [&] {
    window.Advance(0.1);
    std::vector<uint32_t> pixels;
    for (float x = grid.L; x < grid.R; ++x)
      pixels.push_back(open.Graphics().Picture().At(static_cast<int>(x), static_cast<int>(grid.B) - 4));
    return pixels;
  };
  const std::vector<uint32_t> still = line();
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::kArpOn), 1);
  open.velmora.SetLink(LinkSource::Lfo(0, 0), BlockParamIndex(0, P::kStepTrigger), 0.8);
  // The key stays down to the end, so that the steps have a note to play while the LFO moves on.
  open.Graphics().OnKeyDown({'A'});
  open.Play(0.23);
  const std::vector<uint32_t> linked = line();
  EXPECT_NE(linked, still);
  // Nothing is changed between the two pictures but the time played, so a difference means that
  // the line moves by itself.
  open.Play(0.11);
  EXPECT_NE(line(), linked);
}

// Its own steps don't play, and nothing shows them.
TEST_F(KnobHands, TheStepsOfAFollowerHaveNoDial) {
  open.velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(0, P::kStepTrigger), 1);
  Canvas().NavigateAndFocusSection(4);
  window.Advance(3);
  const IRECT grid = Canvas().View().ToWindow({5, 1474, 515, 1604});
  // Looks for a dial at every third pixel in both directions, so it needn't know where on the
  // steps the dial lies.
  const auto hasDial = [&] {
    window.Advance(0.1);
    for (float x = grid.L; x < grid.R; x += 3)
      for (float y = grid.T; y < grid.B; y += 3)
        if (Depths().IsHit(x, y)) return true;
    return false;
  };
  EXPECT_TRUE(hasDial());
  // Block 0 now takes its steps from block 1. The link itself stays, which is why the dial is back
  // once the block is its own source again.
  open.velmora.SetArpSource(0, 1);
  EXPECT_FALSE(hasDial());
  open.velmora.SetArpSource(0, 0);
  EXPECT_TRUE(hasDial());
}

TEST_F(KnobHands, WhatPicksAStepStandsBelowIt) {
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::kArpOn), 1);
  // Takes plain values, such as 5 steps, and normalizes them for the UI call.
  const auto set = [&](int param, double value) {
    open.velmora.SendParameterValueFromUI(param, open.velmora.GetParam(param)->ToNormalized(value));
  };
  set(BlockParamIndex(0, P::kArpType), ArpSettings::kUnlocked);
  set(BlockParamIndex(0, P::kArpSteps), 5);
  open.velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(0, P::kStepTrigger), 1);
  Canvas().NavigateAndFocusSection(4);
  window.Advance(3);
  const IRECT grid = Canvas().View().ToWindow({5, 1474, 515, 1604});
  const auto yellow = [&](float y) {  // from where to where
    // Starts the wrong way round, so a row without yellow gives 10000 and -1. A missing frame then
    // fails the first check below, and a missing mark the last one.
    std::pair<int, int> range{10000, -1};
    for (int x = static_cast<int>(grid.L); x < static_cast<int>(grid.R); ++x) {
      // Compares the colour without its alpha byte.
      if ((open.Graphics().Picture().At(x, static_cast<int>(y)) & 0xFFFFFF) != 0xFFE632) continue;
      range = {std::min(range.first, x), std::max(range.second, x)};
    }
    return range;
  };
  open.Graphics().OnKeyDown({'A'});
  for (const double macro : {-0.9, 0.0, 0.9}) {
    set(GlobalParam::kMacro, macro);
    open.Play(0.46);
    window.Advance(0.1);
    // One row cuts through the frame around the playing step, 78 px below the top of the grid, the
    // other through the mark near its lower edge. The mark has to lie within the frame's left and
    // right ends.
    const auto frame = yellow(grid.T + 20 + 50 + 8), mark = yellow(grid.B - 2);
    EXPECT_GE(mark.first, frame.first) << macro;
    EXPECT_LE(mark.second, frame.second) << macro;
    EXPECT_GE(mark.second, 0) << macro;
  }
}

TEST_F(KnobHands, EachDepthIsInReachWhereTheCanvasIsLow) {
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  for (int i = 0; i < kLinkPerfSources; ++i) open.velmora.SetLink(LinkSource::Performance(i), cutoff, 0.5);
  open.Graphics().Resize(700, 500, 1);
  // Opens both strips, which take height from a canvas that is already low.
  for (const int strip : {Tag::kMacrosCard, Tag::kMoreLinks}) window.Click(Tagged(strip));
  window.Advance(0.5);
  Canvas().NavigateAndFocusSection(1);
  window.Advance(3);
  Canvas().ScrollBy(0, 50);
  window.Advance(3);
  const IRECT knob = Shown(cutoff).GetRECT();
  // The dials show while the pointer is near the knob, so it rests beside it during the search.
  window.MoveTo(knob.MidX() + 44, knob.T + 69);
  window.Advance(1);
  // Many points hit the same dial, and a set counts its hint once. This needs a different hint for
  // each source.
  std::set<std::string> dials;
  for (int i = 0; i < open.Graphics().NControls(); ++i) {
    auto* depths = dynamic_cast<controls::ModIntensityOverlay*>(open.Graphics().GetControl(i));
    // For controls of another type depths is null, and the loop ends before its first round.
    for (float y = 5; depths && y < 500; y += 10)
      for (float x = 5; x < 700; x += 10)
        if (depths->IsHit(x, y)) dials.insert(depths->HintAt(x, y));
  }
  // Points that hit a dial but have no hint must not count as a source.
  dials.erase("");
  EXPECT_EQ(dials.size(), kLinkPerfSources);
}

// Wherever a dial is seen, its depth is pulled where the hand rests: near edges, too, and beside others.
TEST_F(KnobHands, ADepthIsPulledWhereTheHandRests) {
  const LinkSource first = LinkSource::Performance(LinkSource::kModWheel);
  const std::vector<int> knobs{P::kOctave,         P::kPan,          P::kRelease, P::kResonance,
                               P::kFilterKeyTrack, P::kFilterRelease};
  for (int block = 0; block < 8; ++block) {
    for (const int knob : knobs) {
      const int param = BlockParamIndex(block, knob);
      // Five links go to each knob: this one at 0.25, which is pulled below, and four LFOs as its
      // neighbours.
      open.velmora.SetLink(first, param, 0.25);
      for (int i = 0; i < 4; ++i) open.velmora.SetLink(LinkSource::Lfo(block, i), param, 0.5);
    }
  }
  const controls::ModIntensityOverlay& depths = Depths();
  // Knobs out of sight are skipped, so the test could pass without pulling a thing. The count at
  // the end rules that out.
  int pulled = 0;
  for (const auto& [width, height] : {std::pair{1740, 1154}, {1300, 800}, {700, 560}}) {
    open.Graphics().Resize(width, height, 1);
    window.Advance(1);
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* knob = open.Graphics().GetControl(i)->As<controls::Control>();
      // Leaves only visible knobs whose parameter is linked to the first source.
      if (!knob || knob->IsHidden() || open.velmora.Links().Get(first, knob->TakesLink(0, 0)) == 0) continue;
      const int param = knob->TakesLink(0, 0);
      const IRECT place = knob->LinkPlace();
      const float x = place.R + 15, y = place.MidY() + 20;
      // Parks the pointer in the corner so that dials opened for the last knob go away. What is
      // hit after that can be seen without a hand near it.
      window.MoveTo(2, 2);
      window.Advance(0.5);
      if (!depths.IsHit(x, y)) continue;
      window.MoveTo(x, y);
      window.Advance(0.5);
      const double before = open.velmora.Links().Get(first, param);
      window.Press(x, y);
      window.MoveTo(x, y - 120);
      window.Release();
      // 120 px up add 0.25, so 480 px stand for a whole 1.
      EXPECT_NEAR(open.velmora.Links().Get(first, param), before + 0.25, 1e-3)
          << open.velmora.GetParam(param)->GetName() << " at " << x << ", " << y << " of " << width;
      // Puts 0.25 back, as the same knob may be pulled again in the next window size.
      open.velmora.UndoParamChange();
      ++pulled;
    }
  }
  EXPECT_GT(pulled, 20);
}

// In this window the dial lies below "MIDI SEQ".
TEST_F(KnobHands, AButtonOverTheCanvasTakesThePressFromADial) {
  const int release = BlockParamIndex(1, P::kRelease);
  open.velmora.SetLink(LinkSource::Macro(0), release, 0.5);
  open.Graphics().Resize(1300, 800, 1);
  window.Advance(0.5);
  const IRECT knob = Shown(release).GetTargetRECT();
  const float x = 1072, y = 632;
  // Makes sure that the knob is still near the fixed point. If the layout moved it away, the check
  // below would pass without a button in the way.
  ASSERT_LT(std::hypot(knob.MidX() - x, knob.MidY() - y), 60);
  EXPECT_FALSE(Depths().IsHit(x, y));
  // Scrolling by 60 px brings the dial up from under the button, and the same dial is then hit 60
  // px higher.
  Canvas().ScrollBy(0, 60);
  window.Advance(2);
  EXPECT_TRUE(Depths().IsHit(x, y - 60));
}

// In a low window the shelf covers the lower part of the pedals.
TEST_F(KnobHands, TheShelfTakesThePressFromADial) {
  for (int slot = 0; slot < 10; ++slot)
    open.velmora.SetLink(LinkSource::Macro(0), pedals::MixParamOf(slot), 0.5);
  open.Graphics().Resize(900, 700, 1);
  window.Click(Tagged(Tag::kEffects));
  window.Advance(1);
  for (int i = 0; i < open.Graphics().NControls(); ++i) {
    const auto* shelf = dynamic_cast<pedals::FXShelf*>(open.Graphics().GetControl(i));
    if (!shelf) continue;
    const IRECT box = shelf->GetRECT();
    // Walks over the shelf in steps of 5 px; no point may belong to the shelf and to a dial at
    // once.
    for (float y = box.T + 2; y < box.B; y += 5) {
      for (float x = 5; x < box.R; x += 5) ASSERT_FALSE(Depths().IsHit(x, y) && shelf->IsHit(x, y)) << x;
    }
    // One shelf is enough. The failure below is reached only if the loop found none.
    return;
  }
  FAIL() << "there is no shelf";
}

// No knob shows where an LFO begins, so its mark is the only way to the depths.
TEST_F(KnobHands, ADoubleClickOnAMarkOpensItsDepthsAndASecondOneClosesThem) {
  open.Graphics().Resize(1740, 1500, 1);
  open.velmora.SetLink(LinkSource::Macro(0), P::kLfoStartPhase, 0.5);
  window.Advance(0.5);
  const IRECT mark = static_cast<controls::Control&>(Shown(P::kLfoStartPhase)).LinkPlace();
  const auto isOpen = [&] {
    window.Advance(0.5);
    for (float x = mark.L - 150; x < mark.R + 150; x += 5) {
      if (Depths().IsHit(x, mark.MidY())) return true;
    }
    return false;
  };
  const auto doubleClick = [&] {
    window.Click(mark.MidX(), mark.MidY());
    window.Click(mark.MidX(), mark.MidY());
  };
  EXPECT_FALSE(isOpen());
  doubleClick();
  EXPECT_TRUE(isOpen());
  // Keeps the next two clicks from being joined to the last double click.
  window.Advance(1);
  doubleClick();
  EXPECT_FALSE(isOpen());
  window.Advance(1);
  doubleClick();
  EXPECT_TRUE(isOpen());
}

// However many sources move a wave's marks, the knobs below them can be read.
TEST_F(KnobHands, BarsOfMarksStayInTheirDisplay) {
  // Copies every pixel of the knobs below the display, so that even one stray mark shows up in the
  // comparison.
  const auto below = [&] {
    window.Advance(0.5);
    const IRECT knobs = Canvas().View().ToWindow({325, 557, 507, 660});
    std::vector<uint32_t> pixels;
    for (int y = static_cast<int>(knobs.T); y < static_cast<int>(knobs.B); ++y)
      for (int x = static_cast<int>(knobs.L); x < static_cast<int>(knobs.R); ++x)
        pixels.push_back(open.Graphics().Picture().At(x, y));
    return pixels;
  };
  const std::vector<uint32_t> unlinked = below();
  // The eight performance sources are all different, but i % 4 sets each LFO twice, which makes 12
  // links on the one phase.
  for (int i = 0; i < 8; ++i) {
    open.velmora.SetLink(LinkSource::Performance(i), BlockParamIndex(0, P::kPhase), 0.5);
    open.velmora.SetLink(LinkSource::Lfo(0, i % 4), BlockParamIndex(0, P::kPhase), 0.5);
  }
  EXPECT_EQ(below(), unlinked);
}

}  // namespace
}  // namespace editor
