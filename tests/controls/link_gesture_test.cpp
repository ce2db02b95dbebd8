/*
 * Sources are pulled onto knobs or armed by a click, and the links that result are read from a
 * real LinkModel. A press on a Handle starts the gesture, host.link holds the source in hand and
 * the target under the pointer, and the release or a later click writes through the host into the
 * model. The host counts these changes as edits, so a test can tell several steps from none.
 */
#include "controls/link_gesture.h"

#include <gtest/gtest.h>

#include "controls/card.h"
#include "controls/knob.h"
#include "controls/link_host.h"
#include "controls/source_control.h"

namespace controls {
namespace {

constexpr LinkSource kMacro = LinkSource::Macro(0), kLfo = LinkSource::Lfo(0, 0);
constexpr int kVolume = 0, kTune = 2, kOtherTune = TestHost::kBlockParams + 2;

struct Handle final : SourceControl {
  using SourceControl::SourceControl;
  void Paint(IGraphics&, const IRECT&) override {}
};

struct LinkGestureTest : ::testing::Test {
  LinkGestureTest() {
    const auto knob = [&](int param, float x) {
      return new ModulatableKnob(host, IRECT::Sized(x, 300, 104, 104), param, "Knob", COLOR_RED);
    };
    // Attached after the knobs and placed over the third one, at 600 to 704. It starts hidden, so
    // that knob can be reached until a test shows the card.
    card = new Card(host);
    card->Place({500, 0, 800, 600});
    card->Hide(true);
    host.Open(macro, lfo, knob(kVolume, 100), knob(kTune, 300), knob(kOtherTune, 600), card);
  }
  static constexpr float kVolumeX = 152, kTuneX = 352, kOtherX = 652, kY = 349;

  // Leaves the button down, so that a test can look at the target or cancel before the release.
  void Pull(const IControl& from, float x, float y) {
    host.Window().Press(from.GetRECT().MidX(), from.GetRECT().MidY());
    host.Window().MoveTo(x, y);
  }
  void Drop(const IControl& from, float x, float y) {
    Pull(from, x, y);
    host.Window().Release();
  }

  LinkHost host;
  Handle* macro = new Handle(host, IRECT::Sized(10, 10, 20, 20), kMacro);
  Handle* lfo = new Handle(host, IRECT::Sized(50, 10, 20, 20), kLfo);
  Card* card;
};

TEST_F(LinkGestureTest, WhatIsMarkedUnderThePointerIsLinkedAtTheRelease) {
  struct Case {
    const char* what;
    const IControl* from;
    float x, y;
    int param;  // -1: nothing
  };
  // The knob's box ends at x = 404, yet 397 is already too far, so the box does not decide. From x
  // = 352, a pointer 35 away still finds the knob and one 45 away does not.
  const Case cases[] = {{"a knob that is hit", macro, kTuneX, kY, kTune},
                        {"the nearest one around the pointer", macro, kTuneX + 35, kY, kTune},
                        {"further away", macro, kTuneX + 45, kY, -1},
                        {"an LFO over its own block", lfo, kTuneX, kY, kTune},
                        {"an LFO over another block", lfo, kOtherX, kY, -1}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    host.model.Replace({});
    Pull(*c.from, c.x, c.y);
    EXPECT_EQ(host.link.Target().param, c.param);
    host.Window().Release();
    const std::vector<Link> links = host.model.List();
    ASSERT_EQ(links.size(), c.param >= 0 ? 1u : 0u);
    EXPECT_TRUE(links.empty() || links[0].param == c.param);
    EXPECT_FALSE(host.link.InHand());
  }
}

TEST_F(LinkGestureTest, AnOpenCardCoversWhatLiesBelowIt) {
  Pull(*macro, kOtherX, kY);
  EXPECT_EQ(host.link.Target().param, kOtherTune);
  card->Hide(false);
  host.Window().MoveTo(kOtherX + 1, kY);
  EXPECT_FALSE(host.link.Target());
}

TEST_F(LinkGestureTest, AMacroThatComesAndGoesLeavesTheOthersThere) {
  host.model.Set(LinkSource::Macro(5), kVolume, -0.3);
  const std::vector<Link> before = host.model.List();
  // The first pull adds a link beside that of Macro(5), which makes 2, and the second takes it
  // away again, which leaves 1.
  for (const size_t links : {2u, 1u}) {
    Pull(*macro, kVolumeX, kY);
    host.Window().Release();
    EXPECT_EQ(host.model.List().size(), links);
  }
  EXPECT_EQ(host.model.List(), before);
}

TEST_F(LinkGestureTest, AnArmedSourceLinksSeveralTargetsInARow) {
  host.Window().Click(*macro);
  ASSERT_TRUE(host.link.IsArmed());
  IGraphics& graphics = *macro->Graphics();
  // Volume is clicked twice and so linked and unlinked, while Tune is clicked once and stays
  // linked. That makes three edits.
  for (const float x : {kVolumeX, kTuneX, kVolumeX}) host.link.Click(graphics, x, kY);
  EXPECT_EQ(host.edits, 3);
  EXPECT_FALSE(host.model.Has(kMacro, kVolume));
  EXPECT_TRUE(host.model.Has(kMacro, kTune));
  EXPECT_TRUE(host.link.IsArmed());
  host.link.Click(graphics, 200, 500);  // free ground
  EXPECT_FALSE(host.link.InHand());

  host.Window().Click(*macro);
  // A click on another source swaps what is in hand; a click on the same one puts it down.
  host.Window().Click(*lfo);
  EXPECT_EQ(host.link.InHand(), kLfo);
  host.Window().Click(*lfo);
  EXPECT_FALSE(host.link.InHand());
}

TEST_F(LinkGestureTest, AnUndoInTheMiddleOfAPullEndsIt) {
  Pull(*macro, kTuneX, kY);
  // The mouse button is still down here, so the move and the release that follow must not revive
  // the link.
  host.link.Cancel();
  host.Window().MoveTo(kVolumeX, kY);
  host.Window().Release();
  EXPECT_EQ(host.edits, 0);
  EXPECT_FALSE(host.link.InHand());
}

}  // namespace
}  // namespace controls
