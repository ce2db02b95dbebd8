/*
 * Works the preferences card by clicks and keys in a headless window, and checks what reaches the
 * audio host and the MIDI devices. The fixture starts a rig with a second output and opens the
 * card. A chosen MIDI input opens at once, while a chosen output waits for Apply or Return;
 * leaving without either puts the MIDI input back.
 */
#include "app/preferences/preferences_card.h"

#include <gtest/gtest.h>

#include "app/devices/rig.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// A window with the card, and hands for it.
struct PreferencesCard : testing::Test, Rig {
  // Middles of lists and buttons.
  static constexpr float kLists = 300, kOutputDevice = 289, kMidiInput = 497;
  static constexpr float kApply = 540, kOk = 638, kCancel = 736, kButtons = 595;

  PreferencesCard() {
    audio->Plug("Interface", 0, 2);
    Start();
    Rig::Run(0.5);
    graphics = HeadlessWindow::MakeGraphics(plug, {1000, 700, 1, "resources"});
    graphics->OpenWindow(nullptr);
    Open();
  }
  ~PreferencesCard() override { graphics.reset(); }

  void Open() {
    OpenPreferences(*host, *graphics);
    Frame();
  }
  bool IsOpen() const { return graphics->NControls() > 0; }
  // Moves the window's time on a little, so that what a click or key has set off is done before a
  // test looks.
  void Frame() { hand().Advance(0.05); }
  void Click(float x, float y) {
    hand().Click(x, y);
    Frame();
  }
  // Takes the cell's place from the menu itself, so it works at any scale. A failed ASSERT or FAIL
  // leaves only this helper; the test goes on after it.
  void Choose(float y, const std::string& text) {
    Click(kLists, y);
    ASSERT_TRUE(graphics->IsMenuOpen());
    const MenuPanel panel = graphics->GetPopupMenuControl()->Panels().at(0);
    for (const MenuPanel::Cell& cell : panel.cells) {
      if (panel.menu->GetItem(cell.item)->GetText() != text) continue;
      Click(cell.rect.MidX(), cell.rect.MidY());
      return;
    }
    FAIL() << text << " isn't in the list";
  }
  HeadlessWindow& hand() { return HeadlessWindow::Of(*graphics); }

  std::unique_ptr<IGraphics> graphics;
};

TEST_F(PreferencesCard, AnOutputIsChosenFromItsList) {
  Open();
  EXPECT_EQ(graphics->NControls(), 1);  // there is only one card
  Choose(kOutputDevice, "Interface");
  EXPECT_EQ(host->Running()->device, "Speakers");
  Click(kApply, kButtons);
  EXPECT_EQ(host->Running()->device, "Interface");
  EXPECT_TRUE(IsOpen());
  Click(kOk, kButtons);
  EXPECT_FALSE(IsOpen());
}

TEST_F(PreferencesCard, ARefusalIsShownAboveTheCardAndEscapeLeavesIt) {
  Choose(kMidiInput, "virtual input");
  EXPECT_EQ(midi->mOpen[0], "own");
  Choose(kOutputDevice, "Interface");
  // The device now turns the request down, so Return brings up a dialog. It has to be answered
  // before Escape can reach the card.
  audio->mAccepts = [](const StreamRequest& request) { return request.output != "Interface"; };
  hand().Key(kVK_RETURN);
  EXPECT_TRUE(graphics->IsDialogOpen());
  EXPECT_TRUE(graphics->AnswerDialog("OK"));
  Frame();
  EXPECT_TRUE(IsOpen());
  hand().Key(kVK_ESCAPE);
  EXPECT_FALSE(IsOpen());
  EXPECT_EQ(midi->mOpen[0], "Keys");
  EXPECT_EQ(host->Running()->device, "Speakers");
}

TEST_F(PreferencesCard, FitsASmallWindowAndHearsEscapeWhereverThePointerIs) {
  graphics->Resize(600, 360, 1);
  // Outside the window, which is only 360 high; the Escape below must arrive from there too.
  hand().MoveTo(-20, 500);
  // The list is 61 above the middle of the 700 high window; 0.61 of that is 37, and 180 - 37 =
  // 143.
  Choose(142, "Interface");  // all is drawn at 0.61 of its size
  EXPECT_EQ(host->Running()->device, "Speakers");
  hand().MoveTo(-20, 500);
  hand().Key(kVK_ESCAPE);
  Frame();
  EXPECT_FALSE(IsOpen());
}

TEST_F(PreferencesCard, ClosingTheWindowCancels) {
  Choose(kMidiInput, "virtual input");
  graphics.reset();
  EXPECT_EQ(midi->mOpen[0], "Keys");
}

}  // namespace
