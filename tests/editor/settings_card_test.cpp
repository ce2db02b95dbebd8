/*
 * Drives the settings card as a user would and checks the outcome in the instrument's settings.
 * The fixture opens the window, clicks the gear and takes the card from under a fixed point; Click
 * and Type then reach a row by its label, and Now reads what the instrument holds. The window is
 * advanced after a click so that the next step meets its effect.
 */
#include <gtest/gtest.h>

#include "editor/cards/settings_overlay.h"
#include "editor/open_window.h"
#include "instrument/core/settings.h"

namespace editor {
namespace {

using iplug::igraphics::IRECT;

// The gear is pressed, and the card is worked with by the names that stand on it.
class SettingsCard : public ::testing::Test {
 protected:
  SettingsCard() {
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSettings));
    open.Window().Advance(0.05);
    card = static_cast<SettingsOverlay*>(open.Graphics().GetMouseControl(870, 600, false));
  }
  void Click(const IRECT& box) {
    open.Window().Click(box.MidX(), box.MidY());
    open.Window().Advance(0.05);
  }
  void Type(const char* label, const std::string& text, int value = 0) {
    Click(card->ValueOf(label, value));
    open.Window().Type(text);
    open.Window().Key(iplug::kVK_RETURN);
  }
  const Settings& Now() const { return open.velmora.mSettings; }

  OpenVelmora open{{1740, 1154, 0.75f, "resources"}};
  SettingsOverlay* card = nullptr;
};

TEST_F(SettingsCard, TypedNumbersActAndAreKept) {
  Type("Global Tuning (Hz)", "432");
  EXPECT_EQ(Now().globalTuning, 432);
  Type("Global Tuning (Hz)", "no number");
  EXPECT_EQ(Now().globalTuning, 432);
  // The comma counts as a decimal point and the unit is dropped, which gives 441.5; text without a
  // number leaves the old value.
  Type("Global Tuning (Hz)", "441,5 Hz");
  EXPECT_EQ(Now().globalTuning, 441.5);
  Type("HP DC Blocker (Hz)", "9999");
  EXPECT_EQ(Now().dcBlockerFrequency, 500);
  Type("Window Size", "1001");
  EXPECT_EQ(open.Graphics().Width(), 1000) << "1,001 units would be half a pixel";

  // A second instance made afterwards must start with the same values, which shows that they are
  // kept outside the first one.
  Velmora later{iplug::InstanceInfo{}};
  EXPECT_EQ(later.mSettings.globalTuning, 441.5);
  EXPECT_EQ(later.mSettings.dcBlockerFrequency, 500);
}

TEST_F(SettingsCard, SwitchesAndMenusActAtOnce) {
  Click(card->SwitchOf("LQ Mode"));
  EXPECT_TRUE(Now().lqMode);
  Click(card->ValueOf("Oversampling"));
  open.Choose("x8");
  EXPECT_EQ(Now().oversampling, 8);
  Click(card->ValueOf("Oversampling"));
  open.Choose("Off");
  EXPECT_FALSE(Now().enableOversampling);
  EXPECT_EQ(Now().oversampling, 8) << "it comes back when it is switched on";

  Click(card->ValueOf("Legacy hint delay (ms)"));
  EXPECT_FALSE(open.Graphics().IsTextEntryActive()) << "without hints there is nothing to wait for";
  Click(card->SwitchOf("Legacy hints"));
  // With the hints on the field takes text, and -5 is raised to the lower limit of 0.
  Type("Legacy hint delay (ms)", "-5");
  EXPECT_EQ(Now().hintDelay, 0);
}

TEST_F(SettingsCard, APressBesideItClosesIt) {
  open.Window().Click(1200, 900);
  EXPECT_TRUE(card->IsHidden());
}

}  // namespace
}  // namespace editor
