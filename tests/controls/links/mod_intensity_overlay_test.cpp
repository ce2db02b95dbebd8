/*
 * A knob with two links, from a macro at 0.5 and the wheel at -0.25, shows a strip of dials once
 * the pointer has rested there, and the tests pull, click and interrupt those dials. OpenAt moves
 * there, lets time pass and returns the middle of a dial; Pull goes on with press, move and
 * release. The overlay writes through the host, while the tests set links in the model directly,
 * which leaves the count of edits untouched.
 */
#include "controls/links/mod_intensity_overlay.h"

#include <gtest/gtest.h>

#include "controls/knob.h"
#include "controls/link_host.h"

namespace controls {
namespace {

constexpr int kTune = 2;
constexpr LinkSource kMacro = LinkSource::Macro(0), kWheel = LinkSource::Performance(LinkSource::kModWheel);

struct ModIntensityTest : ::testing::Test {
  ModIntensityTest() {
    overlay->Place({0, 0, 800, 600});
    host.Open(knob, overlay);
    host.model.Set(kMacro, kTune, 0.5);
    host.model.Set(kWheel, kTune, -0.25);
    host.Window().Advance(0.1);
  }
  double Amount(const LinkSource& source) const { return host.model.Get(source, kTune); }
  // The middle of a dial, once the strip is open. The wheel's comes first.
  struct Point {
    float x, y;
  };
  Point OpenAt(int slot) {
    host.Window().MoveTo(kX, kY);
    host.Window().Advance(0.4);
    // Slot 0 is the wheel at x = 205.75 and slot 1 the macro at 243.25, both at y = 368.75.
    return {kX + 10 + 37.5f * static_cast<float>(slot), kY};
  }
  void Pull(int slot, float up, IMouseMod mod = {.L = true}) {
    const Point at = OpenAt(slot);
    host.Window().Press(at.x, at.y, mod);
    host.Window().MoveTo(at.x, at.y - up, mod);
    host.Window().Release(mod);
  }
  static constexpr float kX = 100 + 52 + 28.75f + 15, kY = 300 + 48.75f + 20;

  LinkHost host;
  ModulatableKnob* knob =
      new ModulatableKnob(host, IRECT::Sized(100, 300, 104, 104), kTune, "Knob", COLOR_RED);
  ModIntensityOverlay* overlay = new ModIntensityOverlay(host);
};

TEST_F(ModIntensityTest, DialsTurnLikeKnobsAndEachPullIsOneStep) {
  struct Case {
    const char* what;
    float up;
    IMouseMod mod;
    double macro, wheel;
  };
  // A pull of 240 is worth 0.5, so 120 takes the macro from 0.5 to 0.75, and with Shift a fifth of
  // that to 0.55. With Alt the wheel takes the macro's new value, not its change, which would give
  // 0. The right button starts from 1 and goes down to 0.75.
  const Case cases[] = {{"up", 120, {.L = true}, 0.75, -0.25},
                        {"finer with Shift", 120, {.L = true, .S = true}, 0.55, -0.25},
                        {"Alt turns all", 120, {.L = true, .A = true}, 0.75, 0.75},
                        {"the right button begins at 100 %", -120, {.R = true}, 0.75, -0.25}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    host.model.Set(kMacro, kTune, 0.5);
    host.model.Set(kWheel, kTune, -0.25);
    host.edits = 0;
    Pull(1, c.up, c.mod);
    EXPECT_NEAR(Amount(kMacro), c.macro, 1e-3);
    EXPECT_NEAR(Amount(kWheel), c.wheel, 1e-3);
    EXPECT_EQ(host.edits, 1);
  }
}

TEST_F(ModIntensityTest, OnlyTheCrossRemovesALink) {
  // 240 down takes the amount from 0.5 to 0, and a link with amount 0 is still a link.
  Pull(1, -240);
  EXPECT_TRUE(host.model.Has(kMacro, kTune));
  const Point dial = OpenAt(1);
  host.Window().Click(dial.x, dial.y + 30);
  EXPECT_FALSE(host.model.Has(kMacro, kTune));
  EXPECT_TRUE(host.model.Has(kWheel, kTune));
}

TEST_F(ModIntensityTest, AHandOnItsWayToTheNextKnobOpensNothing) {
  host.Window().MoveTo(kX, kY);
  host.Window().Advance(0.05);
  host.Window().MoveTo(kX + 40, kY);
  host.Window().Advance(0.4);
  // The open strip covers this point, as the last check shows, so a miss means that it has not
  // opened.
  EXPECT_FALSE(overlay->IsHit(kX + 40, kY));
  OpenAt(1);
  EXPECT_TRUE(overlay->IsHit(kX + 40, kY));
}

TEST_F(ModIntensityTest, EachOfSeveralKnobsOpensItsStrip) {
  LinkHost several;
  auto* strips = new ModIntensityOverlay(several);
  strips->Place({0, 0, 800, 600});
  const auto makeKnob = [&](float x, int param) {
    several.model.Set(kMacro, param, 0.5);
    return new ModulatableKnob(several, IRECT::Sized(x, 300, 104, 104), param, "Knob", COLOR_RED);
  };
  several.Open(makeKnob(100, kTune), makeKnob(250, TestHost::kBlockParams + kTune), strips);
  several.Window().Advance(0.1);
  // The second knob is 150 further right. The first is visited again to see that its strip opens a
  // second time.
  for (const float x : {kX, kX + 150, kX}) {
    SCOPED_TRACE(x);
    several.Window().MoveTo(x, kY);
    several.Window().Advance(0.6);
    EXPECT_TRUE(strips->IsHit(x + 25, kY));
    several.Window().MoveTo(x, 20);
    several.Window().Advance(0.6);
  }
}

TEST_F(ModIntensityTest, AnUndoInTheMiddleOfAPullEndsIt) {
  const Point at = OpenAt(1);
  host.Window().Press(at.x, at.y);
  host.Window().MoveTo(at.x, at.y - 48);
  EXPECT_TRUE(host.Window().cursorHidden);
  // 48 up is worth 0.1, which makes 0.6 and is kept as one step. The mouse is still down, but the
  // 152 units that follow change nothing.
  overlay->FinishEdits();
  EXPECT_FALSE(host.Window().cursorHidden);
  EXPECT_EQ(host.edits, 1);
  host.Window().MoveTo(at.x, at.y - 200);
  host.Window().Release();
  EXPECT_NEAR(Amount(kMacro), 0.6, 1e-3);
}

}  // namespace
}  // namespace controls
