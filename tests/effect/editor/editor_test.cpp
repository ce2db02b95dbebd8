/*
 * Opens the effect's window and works it with mouse, keys, dropped files and calls as a host makes
 * them, then checks values, pedal rows, macro links, presets and window size. Presses go to
 * control positions looked up by tag or to fixed coordinates of the default layout, so moving
 * something in the window can break a test. Run lets the window's time pass, which scrolling,
 * gliding and hints need before the next step. Several tests open a second instance to check what
 * instances share.
 */
#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "blocks/canvas/scroll_control.h"
#include "blocks/window/scale_menu.h"
#include "controls/header_tags.h"
#include "controls/panel.h"
#include "controls/preset_display.h"
#include "effect/editor/hints.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "patience.h"
#include "support/news/web_server.h"
#include "tests/open_effect/open_effect.h"

namespace velmora_fx {
namespace {

using namespace iplug::igraphics;

constexpr int kMacro = GlobalParam::kMacro;
constexpr float kMacroX = 380.5f, kMacroY = 61;  // the middle of the first one's knob

// Searches the submenus of the panels that are open now, without opening them, so the menu has to
// be up already. Items with the folder's title but no submenu are passed over.
bool HasItem(OpenEffect& effect, const std::string& folder, const std::string& name) {
  for (const auto& panel : effect.Graphics().GetPopupMenuControl()->Panels()) {
    for (const auto& cell : panel.cells) {
      const IPopupMenu::Item* item = panel.menu->GetItem(cell.item);
      if (!item || item->GetText() != folder || !item->GetSubmenu()) continue;
      for (int i = 0; i < item->GetSubmenu()->NItems(); ++i) {
        if (item->GetSubmenu()->GetItem(i)->GetText() == name) return true;
      }
    }
  }
  return false;
}

IControl& Named(OpenEffect& effect) {  // the field with the preset's name
  for (int i = 0; i < effect.Graphics().NControls(); ++i) {
    if (auto* display = effect.Graphics().GetControl(i)->As<controls::PresetDisplay>()) return *display;
  }
  throw std::runtime_error("no preset display");
}

TEST(EffectWindow, AnotherSoundEndsTheDragAndIsShown) {
  OpenEffect effect;
  // The sound is stored with the macro at 0.5 before everything is reset, so that loading it
  // during the drag visibly replaces the dragged value.
  effect.plugin.GetParam(kMacro)->Set(0.5);
  iplug::IByteChunk sound;
  effect.plugin.SerializeState(sound);
  effect.plugin.ResetToDefaults();
  effect.Run(0.1);

  effect.Window().Press(kMacroX, kMacroY);
  effect.Window().MoveTo(kMacroX, kMacroY - 60);
  EXPECT_GT(effect.Value(kMacro), 0);
  // The drag has begun an edit and not ended it. Loading has to end it as well, or the host would
  // take the knob as held.
  EXPECT_EQ(effect.openEdits, 1);
  EXPECT_GE(effect.plugin.UnserializeState(sound, 0), 0);  // as a host does, on whatever thread
  effect.Run(0.1);
  EXPECT_EQ(effect.openEdits, 0);
  // The button is still down, but the rest of this movement must not turn the knob: the loaded 0.5
  // stays.
  effect.Window().MoveTo(kMacroX, kMacroY - 120);
  effect.Window().Release();
  EXPECT_EQ(effect.Value(kMacro), 0.5);
  EXPECT_FALSE(effect.Window().cursorHidden);
}

TEST(EffectWindow, WhatLiesUnderAHintCanBePressed) {
  OpenEffect effect;
  const auto& button = *effect.Graphics().GetControlWithTag(blocks::ScaleMenuButton::kTag);
  effect.Window().MoveTo(1734, 1148);  // the corner, whose hint comes up over the button
  // Long enough for the hint to stand over the button when the click comes.
  effect.Run(3);
  effect.Window().Click(button);
  EXPECT_TRUE(effect.Graphics().IsMenuOpen());
}

TEST(EffectWindow, PedalsAreCarriedWhereTheyAreToPlay) {
  OpenEffect effect;
  // Goes by a point halfway, so that the drag is under way before it reaches the target, and waits
  // after the release for the pedals to settle before the next press.
  const auto carry = [&](float x, float y, float toX, float toY) {
    effect.Window().Press(x, y);
    effect.Window().MoveTo((x + toX) / 2, (y + toY) / 2);
    effect.Window().MoveTo(toX, toY);
    effect.Run(0.2);
    effect.Window().MoveTo(toX, toY);
    effect.Window().Release();
    effect.Run(0.6);
  };
  const FXStages first = effect.plugin.GetRows();
  // The filter, from a free spot of its case. In the middle of another pedal nothing is marked.
  carry(870, 790, 625, 600);
  EXPECT_EQ(effect.plugin.GetRows(), first);
  // A drop that moves nothing must not be reported as a change either.
  EXPECT_EQ(effect.changes, 0);
  carry(620, 1120, 992, 403);  // the phaser, between the titles of filter and delay as they stand before
  // Each inner list is a stage of its own: the carried pedal gets a new one between two others
  // instead of joining a neighbour's.
  EXPECT_EQ(effect.plugin.GetRows(), (FXStages{{0}, {1}, {7}, {4}, {8}, {9}}));
  EXPECT_EQ(effect.changes, 1);
  carry(992, 403, 600, 1120);  // back to the tray
  EXPECT_EQ(effect.plugin.GetRows(), first);
}

TEST(EffectWindow, PedalsArriveInTheSameTimeWhereTimersAreSlow) {
  constexpr int kFeedback = 2255;
  // Opens a new window on a clock moved by hand and returns the left edge of one knob 0.4 s after
  // its pedal was sent to the front. How far it has come must depend on the time passed, not on
  // the number of frames.
  const auto placeAfter = [&](double frame) {
    OpenEffect effect;
    IGraphics& g = effect.Graphics();
    double now = g.Now();
    g.SetClock([&now] { return now; });
    effect.plugin.SetRows({{8}, {0}, {1}, {7}, {9}});
    // One frame before any time passes, so that the movement starts at the same moment for both
    // frame lengths.
    g.RunFrame();
    // Gives 4 frames of 0.1 s or 40 of 0.01 s. The small margin keeps rounding in the sum from
    // adding another.
    for (const double end = now + 0.4; now < end - 1e-6;) {
      now += frame;
      g.RunFrame();
    }
    for (int i = 0; i < g.NControls(); ++i) {
      if (g.GetControl(i)->GetParamIdx() == kFeedback) return g.GetControl(i)->GetRECT().L;
    }
    return 0.f;
  };
  // 15 units of 735 are about 2 percent.
  EXPECT_NEAR(placeAfter(0.1), placeAfter(0.01), 15);  // of a way of 735
}

TEST(EffectWindow, InANarrowOneAllMacrosAreReached) {
  OpenEffect effect({900, 1024, 1, "resources"});
  IGraphics& g = effect.Graphics();
  IControl& button = *g.GetControlWithTag(controls::HeaderTag::kMacrosCard);
  ASSERT_FALSE(button.IsHidden());
  effect.Window().Click(button);
  effect.Run(0.1);
  for (int macro = 0; macro < 8; ++macro) {
    // The card's tags follow one another, so the first plus the macro's number finds each knob.
    const IRECT knob = g.GetControlWithTag(controls::HeaderTag::kCardMacro + macro)->GetRECT();
    effect.Window().Press(knob.MidX(), knob.MidY());
    effect.Window().MoveTo(knob.MidX(), knob.MidY() - 60);
    effect.Window().Release();
    EXPECT_GT(effect.Value(kMacro + macro), 0) << macro;
  }
  const IRECT link = g.GetControlWithTag(controls::HeaderTag::kCardMacroLink + 7)->GetRECT();
  effect.Window().Press(link.MidX(), link.MidY());
  // Searched after the link is picked up, among the controls visible then, since hidden ones may
  // carry the same parameter.
  IControl* feedback = nullptr;
  for (int i = 0; i < g.NControls(); ++i)
    if (g.GetControl(i)->GetParamIdx() == 2255 && !g.GetControl(i)->IsHidden()) feedback = g.GetControl(i);
  ASSERT_TRUE(feedback);
  // A stop on the way lets the drag begin before the mouse reaches the knob.
  effect.Window().MoveTo(400, 500);
  effect.Window().MoveTo(feedback->GetRECT().MidX(), feedback->GetRECT().T + 48);
  effect.Window().Release();
  effect.Run(0.1);
  EXPECT_EQ(effect.plugin.ListLinks(), (std::vector<Link>{{LinkSource::Macro(7), 2255, 1}}));

  // In a wide window the card isn't needed: both its button and its knobs have to go, though the
  // card was open.
  g.Resize(1740, 1154, 1);
  effect.Run(0.1);
  EXPECT_TRUE(button.IsHidden());
  EXPECT_TRUE(g.GetControlWithTag(controls::HeaderTag::kCardMacro)->IsHidden());
}

TEST(EffectWindow, DefaultLeadsBackToTheFirstLayer) {
  OpenEffect effect;
  effect.TakeBoardAway();
  auto& canvas = *effect.Graphics().GetControlWithTag(blocks::PluginScrollControl::kTag);
  auto& columns = static_cast<blocks::PluginScrollControl&>(canvas);
  columns.NavigateAndFocusOsc(7);
  // Gives the scrolling time to arrive before the block is asked for.
  effect.Run(3);
  EXPECT_EQ(columns.CurrentBlock(), 7);
  effect.Window().Click(1400, 73);
  effect.Run(3);
  EXPECT_EQ(columns.CurrentBlock(), 0);
}

// Goes through each way of leaving a preset twice. A value changed by the host doesn't count as
// the user's work, so the way leads on without a question. One changed by hand brings up a
// question, which Escape answers with no.
TEST(EffectWindow, NobodyLosesAChangedSoundUnasked) {
  constexpr int kDelayMix = 2256;
  OpenEffect effect;
  PresetManager& presets = effect.plugin.Presets();
  // Three presets, so that the middle one, loaded before each try, has both a previous and a next.
  for (const char* name : {"A", "B", "C"}) ASSERT_TRUE(presets.SavePreset(name));
  const std::string path = presets.GetUserPresetsPath() + "/B.fxp";
  const struct {
    const char* name;
    std::function<void()> go;
  } ways[] = {
      {"DEFAULT", [&] { effect.Window().Click(1400, 73); }},
      {"previous", [&] { effect.Window().Click(1423, 23); }},
      {"next", [&] { effect.Window().Click(1423, 43); }},
      {"a dropped file", [&] { effect.Graphics().OnDrop({path}, 500, 500); }},
  };
  for (const auto& way : ways) {
    ASSERT_TRUE(presets.LoadPreset(path));
    effect.plugin.SetParameterFromHost(kDelayMix, 0.7);  // automation
    way.go();
    effect.Run(0.1);
    // The presets were saved with this value at 0, so 0 shows that the other sound was loaded.
    EXPECT_EQ(effect.Value(kDelayMix), 0) << way.name;

    ASSERT_TRUE(presets.LoadPreset(path));
    // The calls take normalized values: 0.7 is read back as 70 below.
    effect.plugin.SendParameterValueFromUI(kDelayMix, 0.7);
    way.go();
    effect.Run(0.1);
    effect.Window().Key(iplug::kVK_ESCAPE);
    effect.Run(0.1);
    EXPECT_EQ(effect.Value(kDelayMix), 70) << way.name;
  }
}

TEST(EffectWindow, AMacroIsPulledOntoAPedalsKnob) {
  constexpr int kFeedback = 2255;
  OpenEffect effect;
  const IRECT handle = effect.Graphics().GetControlWithTag(controls::HeaderTag::kMacroLink)->GetRECT();
  // Drags from the first macro's link handle by way of a point on the board to the given place.
  const auto pullTo = [&](float x, float y) {
    effect.Window().Press(handle.MidX(), handle.MidY());
    effect.Window().MoveTo(700, 300);
    effect.Window().MoveTo(x, y);
    effect.Window().Release();
    effect.Run(0.1);
  };
  pullTo(1057, 617);
  EXPECT_EQ(effect.plugin.ListLinks(), (std::vector<Link>{{LinkSource::Macro(0), kFeedback, 1}}));
  EXPECT_EQ(effect.changes, 1);
  pullTo(kMacroX - 308, kMacroY);  // "M.Vol" takes none
  pullTo(200, 300);                // nor does the bare board
  EXPECT_EQ(effect.plugin.ListLinks().size(), 1u);
  // The two pulls that hit nothing must not be reported as changes.
  EXPECT_EQ(effect.changes, 1);
}

TEST(EffectWindow, ALinkHeldAtTheEdgeBringsThePedalsBeyond) {
  constexpr int kReverbMix = 2261;
  OpenEffect effect;
  // Ten stages are more than the window can show side by side, which puts the reverb out of sight.
  effect.plugin.SetRows({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}});
  effect.Run(0.2);
  // Gives null while the knob is hidden or absent, and is asked again after the scrolling, because
  // the knob's place has changed by then.
  const auto mix = [&]() -> const IControl* {
    for (int i = 0; i < effect.Graphics().NControls(); ++i) {
      const IControl* control = effect.Graphics().GetControl(i);
      if (control->GetParamIdx() == kReverbMix && !control->IsHidden()) return control;
    }
    return nullptr;
  };
  EXPECT_EQ(mix(), nullptr);
  const IRECT handle = effect.Graphics().GetControlWithTag(controls::HeaderTag::kMacroLink)->GetRECT();
  effect.Window().Press(handle.MidX(), handle.MidY());
  effect.Window().MoveTo(900, 500);
  effect.Window().MoveTo(1735, 500);
  // The mouse stands still near the right edge with the button down, and the board has to scroll
  // on by itself meanwhile.
  effect.Run(4);
  ASSERT_NE(mix(), nullptr);
  effect.Window().MoveTo(mix()->GetRECT().MidX(), mix()->GetRECT().T + 48);
  effect.Window().Release();
  EXPECT_EQ(effect.plugin.ListLinks(), (std::vector<Link>{{LinkSource::Macro(0), kReverbMix, 1}}));
}

// Walks over the window in steps of 8 and asks whatever would take the mouse there for its hint.
// Panels are exempt as mere background. Something smaller than a step can slip between the points.
TEST(EffectWindow, EverythingThatTakesAPressSaysWhatItDoes) {
  OpenEffect effect;
  IGraphics& g = effect.Graphics();
  std::set<std::string> silent;
  for (int y = 4; y < g.Height(); y += 8) {
    for (int x = 4; x < g.Width(); x += 8) {
      const auto left = static_cast<float>(x), top = static_cast<float>(y);
      IControl* control = g.GetMouseControl(left, top, false);
      if (!control || dynamic_cast<controls::PanelControl*>(control)) continue;
      // The place is passed along with the control, since one control can have different hints in
      // different spots.
      if (controls::HintOf(HelpTexts(), *control, left, top).empty())
        silent.insert(std::to_string(control->GetTag()) + " at " + std::to_string(x) + ", " +
                      std::to_string(y));
    }
  }
  // Collected in a set, so that one failure lists all silent places.
  EXPECT_EQ(silent, std::set<std::string>{});
}

TEST(EffectWindow, APresetSavedInOneInstanceStandsInTheMenuOfAll) {
  OpenEffect effect;
  effect.Window().Click(1133, 73);  // "SAVE AS"
  ASSERT_TRUE(effect.Graphics().IsTextEntryActive());
  effect.Window().Type("Wide Room");
  effect.Window().Key(iplug::kVK_RETURN);
  EXPECT_EQ(effect.plugin.Presets().GetCurrentPresetName(), "Wide Room");

  // A second instance in the same process, with a host of its own.
  iplug::IProjectHost other;
  VelmoraFX second(other);
  EXPECT_TRUE(second.Presets().SavePreset("From Next Door"));
  // The first window was open before the other preset was saved, so its menu has to take in the
  // folder's present content.
  effect.Window().Click(Named(effect));
  effect.Run(0.1);
  EXPECT_TRUE(HasItem(effect, "User Presets", "Wide Room"));
  EXPECT_TRUE(HasItem(effect, "User Presets", "From Next Door"));
}

TEST(EffectWindow, APresetIsSavedBesideTheOneThatPlays) {
  OpenEffect effect;
  PresetManager& presets = effect.plugin.Presets();
  const std::filesystem::path root = presets.GetPresetsRootPath(), own = presets.GetUserPresetsPath();
  ASSERT_TRUE(presets.SavePreset("Crunch"));
  // Puts the same preset into an ordinary folder and into one below "imported", which are treated
  // differently when saving.
  for (const char* folder : {"Guitars", "imported/Friend"}) {
    std::filesystem::create_directories(root / folder);
    std::filesystem::copy_file(own / "Crunch.fxp", root / folder / "Crunch.fxp");
  }
  ASSERT_TRUE(presets.LoadPreset(root / "Guitars/Crunch.fxp"));
  // The playing preset's folder is the target, for its own name as for a new one like "Lead".
  EXPECT_EQ(presets.GetSaveTarget("Crunch"), root / "Guitars/Crunch.fxp");
  EXPECT_EQ(presets.GetSaveTarget("Lead"), root / "Guitars/Lead.fxp");
  ASSERT_TRUE(presets.LoadPreset(root / "imported/Friend/Crunch.fxp"));
  // What was imported is left as it came: saving goes to the user's own folder.
  EXPECT_EQ(presets.GetSaveTarget("Crunch"), own / "Crunch.fxp") << "a friend's";
}

TEST(EffectWindow, ANewerVersionStaysKnownToAllWindows) {
  WebServer server;
  server.Set("/version.json", WebServer::Page(R"({"latest_fx_version":"9.0.0"})"));
  // Set only while the window opens, so that windows of later tests don't turn to this server.
  setenv("VELMORA_NEWS_SERVER", server.Address().c_str(), 1);
  OpenEffect effect;
  unsetenv("VELMORA_NEWS_SERVER");
  constexpr int kX = 1402, kY = 98;  // the button's face, above its letters
  const auto isGreen = [](OpenEffect& its) {
    // Takes the green part out of the pixel, the second byte from below.
    return (its.Graphics().Picture().At(kX, kY) >> 8 & 0xFF) > 150;
  };
  const IControl* button = effect.Graphics().GetMouseControl(kX, kY, false);
  // What one window has learnt holds for the whole process, so an earlier test can have left the
  // button disabled, and then there is nothing to observe.
  if (!button || button->IsDisabled())
    GTEST_SKIP() << "Another test has opened a window in this process, without a server.";
  EXPECT_FALSE(isGreen(effect));
  effect.Window().Click(kX, kY);
  // The answer has to outlive the window that asked for it.
  effect.plugin.CloseWindow();  // before the answer comes
  effect.Open();
  EXPECT_TRUE(Eventually([&] {
    effect.Run(0.02);
    return isGreen(effect);
  }));
  // Opened after the answer is known, so it has to show it at once, without another wait.
  OpenEffect other;
  EXPECT_TRUE(isGreen(other));
}

TEST(EffectWindow, ALargeScaleLeadsBackToTheWholeWindowAfterAnotherOpeningToo) {
  OpenEffect effect;
  const auto choose = [&](const char* scale) {
    effect.Window().Click(*effect.Graphics().GetControlWithTag(blocks::ScaleMenuButton::kTag));
    const auto& panel = effect.Graphics().GetPopupMenuControl()->Panels().at(0);
    for (const auto& cell : panel.cells) {
      if (panel.menu->GetItem(cell.item)->GetText() != scale) continue;
      // Returns at once, because the click may close the menu whose cells the loop is going
      // through.
      return effect.Window().Click(cell.rect.MidX(), cell.rect.MidY());
    }
  };
  choose("100%");
  const int width = effect.Graphics().Width(), height = effect.Graphics().Height();
  choose("300%");
  // Width is counted in units before scaling, so at 300% fewer of them fit.
  EXPECT_LT(effect.Graphics().Width(), width);
  effect.plugin.CloseWindow();
  effect.Open();
  choose("100%");
  EXPECT_EQ(effect.Graphics().Width(), width);
  // The way over pixels and back may round the height by a unit or two.
  EXPECT_NEAR(effect.Graphics().Height(), height, 2);
}

TEST(EffectWindow, OpensAsOneWasChosenLastOnWhateverTrack) {
  OpenEffect effect;
  iplug::IProjectHost host;
  VelmoraFX second(host), third(host);
  // Only the second instance gets a window besides the first. The third never opens one and still
  // has to know the size.
  InstallEditor(second, [](VelmoraFX& its, const OpenEffect::Setup& setup) {
    return iplug::igraphics::HeadlessWindow::MakeGraphics(&its, setup);
  });
  second.OpenWindow(nullptr);
  effect.Graphics().Resize(1200, 800, 0.75f);
  effect.Run(0.5);
  // Its own size comes from its opening and not from a hand, so closing it must not replace the
  // size chosen in the first window.
  second.CloseWindow();  // nobody has touched it
  // 1200 by 800 units at a scale of 0.75 are 900 by 600 pixels.
  for (const VelmoraFX* plugin : {&effect.plugin, &second, &third})
    EXPECT_EQ(plugin->EditorSize(), std::pair(900, 600));
}

TEST(EffectWindow, ComesBackAsItWasLeftAndSavesNothingHalfTyped) {
  OpenEffect effect;
  const std::string name = effect.plugin.MacroNames()[0];
  effect.Graphics().Resize(1200, 800, 0.75f);
  effect.Window().Click(kMacroX, 22);
  ASSERT_TRUE(effect.Graphics().IsTextEntryActive());
  effect.Window().Type("Hal");
  // Closed without Return: the three letters must not become the macro's name, nor may an edit
  // stay open at the host.
  effect.plugin.CloseWindow();
  EXPECT_EQ(effect.plugin.MacroNames()[0], name);
  EXPECT_EQ(effect.openEdits, 0);
  iplug::IProjectHost other;
  const VelmoraFX next(other);
  EXPECT_EQ(next.EditorSize(), std::pair(900, 600));
  effect.Open();
}

}  // namespace
}  // namespace velmora_fx
