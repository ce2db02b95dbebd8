/*
 * Uses editor windows long and roughly and checks that they don't wear out. One is resized many
 * times and compared with a fresh one pixel by pixel, one is left alone to see that it draws
 * nothing, and others are closed in the middle of a gesture or given random input. Sound is played
 * along the way, so a note that hangs shows as a peak where there should be silence. The random
 * choices come from seeds, so a run can be repeated.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "editor/open_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/block_params.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;
using iplug::igraphics::IGraphics;
using iplug::igraphics::Surface;

// Returns -1 for pictures of different sizes, which can't be mistaken for the 0 of equal ones.
int DifferentPixels(const Surface& a, const Surface& b) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return -1;
  int different = 0;
  for (int y = 0; y < a.Height(); ++y) {
    for (int x = 0; x < a.Width(); ++x) different += a.At(x, y) != b.At(x, y);
  }
  return different;
}

TEST(LastingWindow, LooksLikeAFreshOneAfterManySizesScalesAndPanels) {
  std::mt19937 random(7);
  // Both ends can be picked: 50 to 150 gives one of 101 values.
  const auto pick = [&random](int from, int to) {
    return from + static_cast<int>(random() % static_cast<unsigned>(to - from + 1));
  };
  OpenVelmora worn;
  const int controls = worn.Graphics().NControls();
  for (int round = 0; round < 5; ++round) {
    IGraphics::Setup setup;
    for (int change = 0; change < 40; ++change) {
      setup = {pick(400, 2000), pick(300, 1300), static_cast<float>(pick(50, 150)) / 100, "resources"};
      worn.velmora.ChangeSettings([&](Settings& settings) {
        settings.hideTopPanel = pick(0, 2);
        settings.hideBottomPanel = pick(0, 1);
      });
      worn.Graphics().Resize(setup.width, setup.height, setup.scale);
      // Most changes get no frame of their own, so several pile up before the window draws.
      if (change % 8 == 0) worn.Window().Advance(1.0 / 60);
    }
    // Lets movements end before the pictures are compared.
    worn.Window().Advance(1);
    // The fresh window gets the last size and scale and the same two panel settings, so whatever
    // still differs was left by the changes before.
    OpenVelmora fresh(setup, [&worn](Velmora& velmora) {
      velmora.ChangeSettings([&worn](Settings& settings) {
        settings.hideTopPanel = worn.velmora.mSettings.hideTopPanel;
        settings.hideBottomPanel = worn.velmora.mSettings.hideBottomPanel;
      });
    });
    fresh.Window().Advance(1);
    EXPECT_EQ(DifferentPixels(worn.Graphics().Picture(), fresh.Graphics().Picture()), 0)
        << setup.width << " x " << setup.height << " at " << setup.scale << ", top panel "
        << worn.velmora.mSettings.hideTopPanel << ", bottom hidden "
        << worn.velmora.mSettings.hideBottomPanel;
    // A control that is added again at each new layout would show up here.
    EXPECT_EQ(worn.Graphics().NControls(), controls);
  }
}

TEST(LastingWindow, RedrawsNothingWhileNothingHappens) {
  OpenVelmora open;
  // Whatever moves after opening has to come to rest before the frames are counted.
  open.Window().Advance(2);
  const int frames = open.Window().framesShown;
  for (int i = 0; i < 50; ++i) {
    open.velmora.IdleTick();
    open.Window().Advance(0.02);
  }
  EXPECT_EQ(open.Window().framesShown, frames);
}

TEST(LastingWindow, ClosesInTheMiddleOfAnythingAndNoNoteHangs) {
  OpenVelmora open({800, 900, 0.5f, "resources"});
  open.velmora.OnReset();
  // Points into the open window, so it is only good until that closes. It is set back to null at
  // the end of each round and looked up again in the next.
  IControl* control = nullptr;
  int sounds = 0, waves = 0;
  const std::function<void(IGraphics&)> actions[] = {
      [&](IGraphics& g) {  // a menu, with a wave that is only tried
        open.Window().Click(*control);
        const auto item = g.GetPopupMenuControl()->Panels()[0].cells[2].rect;
        // Resting on an item tries its wave without choosing it. Closing the window then has to
        // bring back 0, which is checked after each reopening.
        open.Window().MoveTo(item.MidX(), item.MidY());
        waves += open.Value(BlockParam::kWaveform) > 0;
      },
      [](IGraphics& g) { g.ShowMessageBox("Really?", "Question", iplug::igraphics::kMB_YESNO); },
      [](IGraphics& g) { g.PromptForFile("", "/", iplug::igraphics::EFileAction::Open, "", nullptr); },
      [&](IGraphics& g) { g.CreateTextEntry(*control, {14}, control->GetRECT(), "half a na"); },
      [](IGraphics& g) { g.OnKeyDown({'A'}); },
      [&](IGraphics& g) { open.Window().Press(400, static_cast<float>(g.Height()) - 20); }};  // a piano key
  for (int i = 0; i < 50; ++i) {
    for (int c = 0; !control; ++c) {
      if (open.Graphics().GetControl(c)->IsWaveformMenu()) control = open.Graphics().GetControl(c);
    }
    actions[static_cast<size_t>(i) % std::size(actions)](open.Graphics());
    sounds += open.Play(0.02).Peak() > 0.01;
    open.velmora.CloseWindow();
    open.velmora.IdleTick();
    ASSERT_TRUE(open.velmora.OpenWindow(nullptr));
    EXPECT_EQ(open.Value(BlockParam::kWaveform), 0);
    control = nullptr;
  }
  // 50 rounds over six actions run the first two 9 times and the others 8 times. The letter and
  // the piano key thus sound 16 times in all, and the menu has one round to spare.
  EXPECT_GE(sounds, 16);
  EXPECT_GE(waves, 8);
  // Gives the last notes time to fade; a note that never got its end would still be heard after
  // it.
  open.Play(2.32);
  EXPECT_LT(open.Play(0.11).Peak(), 1e-4);
}

// Moves, clicks, drags, scrolls and types whatever comes to its mind.
void PlayWildly(OpenVelmora& open, unsigned seed, int events) {
  std::mt19937 random(seed);
  // Gives 0 to end - 1, so end must be above 0.
  const auto below = [&random](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  const auto sometimes = [&below] { return below(6) == 0; };
  constexpr int kKeys[] = {iplug::kVK_ESCAPE, iplug::kVK_RETURN, iplug::kVK_SPACE, iplug::kVK_BACK,
                           iplug::kVK_UP,     iplug::kVK_DOWN,   iplug::kVK_LEFT,  iplug::kVK_RIGHT};
  // Remembers the button from one event to the next, so that presses and releases take turns and
  // the moves between them become drags.
  bool pressed = false;
  for (int i = 0; i < events; ++i) {
    if (below(150) == 0) {
      open.velmora.ChangeSettings([&](Settings& settings) { settings.hideTopPanel = below(3); });
      open.Graphics().Resize(400 + below(1600), 300 + below(1000), 0.4f + static_cast<float>(below(4)) / 10);
    }
    iplug::igraphics::HeadlessWindow& window = open.Window();
    // Asks for the size each time, as the window may just have been resized.
    const float x = static_cast<float>(below(open.Graphics().Width())),
                y = static_cast<float>(below(open.Graphics().Height()));
    const iplug::igraphics::IMouseMod mod{.L = pressed, .S = sometimes(), .C = sometimes(), .A = sometimes()};
    switch (below(8)) {
      case 0:
      case 1:
        window.MoveTo(x, y, mod);
        break;
      case 2:
      case 3:
        // Brings the pointer to the place first, as a real mouse would be there before it presses.
        if (!pressed) window.MoveTo(x, y);
        if (pressed) {
          window.Release();
        } else {
          window.Press(x, y, {.L = true, .S = mod.S, .C = mod.C, .A = mod.A});
        }
        pressed = !pressed;
        break;
      case 4:
        window.Wheel(x, y, static_cast<float>(below(9) - 4), mod);
        break;
      case 5:
        window.Key(kKeys[below(8)], {.S = mod.S});
        break;
      case 6:
        window.Key('A' + below(26), {.S = mod.S, .C = mod.C});
        break;
      default:
        window.Advance(0.05);
        open.velmora.IdleTick();
        open.Play(0.01);
    }
  }
  // Lets go at the end, so the caller doesn't start with the button down.
  if (pressed) open.Window().Release();
}

TEST(LastingWindow, StandsWildHands) {
  OpenVelmora open({1500, 1000, 0.5f, "resources"});
  setenv("HOME", getenv("VELMORA_DATA_ROOT"), 1);  // whatever they save goes there
  open.velmora.OnReset();
  // Another seed can be given from outside to try or repeat a different run; without one it is 1.
  const char* seed = getenv("VELMORA_SEED");
  PlayWildly(open, seed ? static_cast<unsigned>(atoi(seed)) : 1, 3000);
  open.velmora.CloseWindow();
  // The clicks may have switched hold on, which would rightly keep keys pressed and spoil the
  // check below.
  open.velmora.SetHold(false);
  open.Play(0.02);
  for (int note = 0; note < 128; ++note) EXPECT_FALSE(open.velmora.IsKeyVisuallyPressed(note)) << note;
  open.velmora.Panic();
  open.Play(1.16);
  EXPECT_LT(open.Play(0.11).Peak(), 1e-4);
  ASSERT_TRUE(open.velmora.OpenWindow(nullptr));
}

// Nothing is there: no presets, samples or devices, not even letters.
TEST(LastingWindow, OpensWithEmptyFoldersAndEveryControlCanBeTouched) {
  OpenVelmora open({1740, 1154, 0.5f, "/nowhere"});
  open.Window().Advance(0.1);
  int menus = 0;
  // Asks for the number of controls in each round, since a click may add or remove some.
  for (int i = 0; i < open.Graphics().NControls(); ++i) {
    const IControl& control = *open.Graphics().GetControl(i);
    if (control.IsHidden() || control.IsDisabled() || control.GetIgnoreMouse()) continue;
    open.Window().Click(control);
    open.Window().Advance(1.0 / 60);
    menus += open.Graphics().IsMenuOpen();
    // One click can open more than one thing on top of another, and each Escape closes one at
    // most.
    for (int tries = 0; tries < 3; ++tries) open.Window().Key(iplug::kVK_ESCAPE);
    // Stops at once, because the next click would land on whatever is still open.
    ASSERT_FALSE(open.Graphics().IsMenuOpen() || open.Graphics().IsDialogOpen()) << i;
  }
  // Shows that the clicks arrive at all: at least one of them has to open a menu.
  EXPECT_GE(menus, 1);
}

}  // namespace
}  // namespace editor
