/*
 * Sources are armed or pulled over a window of knobs, and the links that come of it are read from
 * the model. The overlay is attached last, over the other controls, so the tests also check what
 * still gets through to the piano and what is kept from the knobs. The last test runs the same
 * controls on another ParamMap, with a model of its own.
 */
#include "controls/links/modulation_overlay.h"

#include <gtest/gtest.h>

#include "controls/knob.h"
#include "controls/link_host.h"
#include "controls/links/source_controls.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/effect_ids.h"

namespace controls {
namespace {

constexpr int kVolume = 0, kTune = 2, kPlace = 3;

// A button that leads to a hidden knob.
struct Way final : Control {
  using Control::Control;
  void Paint(IGraphics&, const IRECT&) override {}
  IRECT LeadsTo(int param) const override { return param == kPlace ? GetRECT() : IRECT{}; }
};
struct Piano final : Control {
  using Control::Control;
  void Paint(IGraphics&, const IRECT&) override {}
  // Marks the box as keys to be played. While a source is armed, a click here plays and leaves it
  // armed, whereas a click on free ground disarms it.
  bool IsPlayableKeyboardHit(float x, float y) const override { return GetRECT().Contains(x, y); }
  void OnMouseDown(float, float, const IMouseMod&) override { ++played; }
  int played = 0;
};

struct ModulationOverlayTest : ::testing::Test {
  ModulationOverlayTest() {
    // Hidden but attached, so that kPlace has a knob that is not seen and its line has to end at
    // way.
    hidden = Knob(kPlace, 400);
    hidden->Hide(true);
    overlay->Place({0, 0, 800, 600});
    host.Open(macro, outputs, piano, way, volume, tune, hidden, overlay);
    host.Window().Advance(0.1);
  }
  ModulatableKnob* Knob(int param, float x) {
    return new ModulatableKnob(host, IRECT::Sized(x, 300, 104, 104), param, "Knob", COLOR_RED);
  }
  void Click(const ModulatableKnob& knob) {
    host.Window().Click(knob.LinkPlace().MidX(), knob.LinkPlace().MidY());
    host.Window().Advance(0.05);
  }

  LinkHost host;
  MacroLinkButton* macro = new MacroLinkButton(host, IRECT::Sized(10, 10, 20, 20), 0);
  PerformanceSourceControl* outputs =
      new PerformanceSourceControl(host, IRECT::Sized(50, 10, 100, 20), "OSC1-8", kAnyOutput);
  Piano* piano = new Piano(host, IRECT::Sized(0, 500, 800, 100));
  Way* way = new Way(host, IRECT::Sized(600, 10, 50, 20));
  ModulatableKnob *volume = Knob(kVolume, 100), *tune = Knob(kTune, 250), *hidden;
  ModulationOverlayControl* overlay = new ModulationOverlayControl(host);
};

TEST_F(ModulationOverlayTest, WhileASourceIsArmedClicksLinkAndKeysPlay) {
  host.Window().Click(*macro);
  Click(*volume);
  Click(*tune);
  EXPECT_TRUE(host.model.Has(LinkSource::Macro(0), kVolume));
  EXPECT_TRUE(host.model.Has(LinkSource::Macro(0), kTune));
  EXPECT_EQ(host.Value(kVolume), 0.25);
  host.Window().Click(400, 550);
  EXPECT_EQ(piano->played, 1);
  ASSERT_TRUE(host.link.IsArmed());
  host.Window().Click(700, 200);  // free ground
  EXPECT_FALSE(host.link.IsArmed());
}

TEST_F(ModulationOverlayTest, TheOutputIsAskedForWithATickAtThoseThatAreLinked) {
  // This links the third output, so the menu item with index 2 has the tick. Choosing the ticked
  // item later removes the link and empties the list.
  host.model.Set(LinkSource::Performance(kFirstOutputSource + 2), kVolume, -0.5);
  const auto open = [&] {
    // A pull from outputs to the volume knob. The release opens a menu of outputs instead of
    // making a link at once, and Escape there leaves without an edit.
    host.Window().Press(100, 20);
    host.Window().MoveTo(152, 349);
    host.Window().Release();
    host.Window().Advance(0.3);
    return volume->Graphics()->IsMenuOpen();
  };
  ASSERT_TRUE(open());
  host.Window().Key(kVK_ESCAPE);
  EXPECT_EQ(host.edits, 0);
  EXPECT_EQ(host.Value(kVolume), 0.25);

  ASSERT_TRUE(open());
  const MenuPanel panel = volume->Graphics()->GetPopupMenuControl()->Panels().at(0);
  ASSERT_EQ(panel.menu->NItems(), 8);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(panel.menu->GetItem(i)->GetChecked(), i == 2);
  host.Window().Click(panel.cells[2].rect.MidX(), panel.cells[2].rect.MidY());
  EXPECT_TRUE(host.model.List().empty());
}

TEST_F(ModulationOverlayTest, LinesLeadToKnobsAndToWhatLeadsToHiddenOnes) {
  for (const int param : {kVolume, kPlace}) host.model.Set(LinkSource::Macro(0), param, 1);
  const std::vector<LinkEnd> ends = FindLinkEnds(host, *overlay->Graphics(), LinkSource::Macro(0));
  ASSERT_EQ(ends.size(), 2u);
  // The last field tells the two apart: true where the line meets the knob itself, false where it
  // meets what leads there.
  EXPECT_EQ(ends[0], (LinkEnd{volume->LinkPlace(), kVolume, true}));
  EXPECT_EQ(ends[1], (LinkEnd{way->GetRECT(), kPlace, false}));
}

// The effect: shorter blocks, and other numbers behind them.
TEST(OtherMap, TheSameControlsServeAProductWithShorterBlocks) {
  struct Effect final : LinkHost {
    Effect() : LinkHost(kNumEffectParams) {}
    const ParamMap& Params() const override { return kVelmoraFXParams; }
    // The inherited model was built while LinkHost was under construction, when Params could not
    // yet reach the override above. The links of this map therefore need their own model, and the
    // methods below use it in place of the inherited one.
    LinkModel links{kVelmoraFXParams};
    const std::vector<Link>& LinksTo(int) const override { return found = links.List(); }
    const std::vector<Link>& Links() const override { return found = links.List(); }
    bool CanLink(const LinkSource& source, int param) const override { return links.CanLink(source, param); }
    void SetLink(const LinkSource& source, int param, double amount) override {
      links.Set(source, param, amount);
    }
    mutable std::vector<Link> found;
  } host;
  const int cutoffs[] = {host.NumberOf(1, BlockParam::kCutoff), host.NumberOf(2, BlockParam::kCutoff)};
  EXPECT_EQ(cutoffs[1] - cutoffs[0], 201);
  auto* lane =
      new PerformanceSourceControl(host, IRECT::Sized(10, 10, 60, 20), "Note", LinkSource::Arp(1, 1));
  auto* overlay = new ModulationOverlayControl(host);
  overlay->Place({0, 0, 800, 600});
  host.Open(lane, new ModulatableKnob(host, IRECT::Sized(100, 300, 104, 104), cutoffs[0], "", COLOR_RED),
            new ModulatableKnob(host, IRECT::Sized(300, 300, 104, 104), cutoffs[1], "", COLOR_RED), overlay);
  // x = 152 is the knob of block 1 and 352 that of block 2. Both pulls start from the lane's
  // middle, but its source can link to block 1 and not to block 2, so the list ends with one link.
  for (const float x : {152.f, 352.f}) {
    host.Window().Press(40, 20);
    host.Window().MoveTo(x, 349);
    host.Window().Release();
  }
  ASSERT_EQ(host.Links().size(), 1u);
  EXPECT_EQ(host.Links()[0], (Link{LinkSource::Arp(1, 1), cutoffs[0], 1}));
}

}  // namespace
}  // namespace controls
