/*
 * Checks in the drawn picture that a button darkens while it is held and is as light as before
 * when let go. A test opens a card, finds the button by the start of its help text, and adds up
 * the light of a small field before, during and after the press. The pointer rests on the button
 * for all three, so the press alone makes the difference.
 */
#include <gtest/gtest.h>

#include "blocks/wave_editor/custom_wave_editor.h"
#include "controls/card.h"
#include "editor/cards/settings_overlay.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/open_window.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/routing/link_matrix_overlay.h"
#include "editor/samples/sample_editor_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"

namespace editor {
namespace {

class HeldButtons : public testing::Test {
 protected:
  template <class T>
  T& Open() {
    for (int i = 0; i < mOpen.Graphics().NControls(); ++i) {
      // Cards are found by type among all controls and opened directly, without the buttons that
      // lead to them.
      auto* card = dynamic_cast<T*>(mOpen.Graphics().GetControl(i));
      if (!card) continue;
      card->Hide(false);
      card->OnOpen(0);
      mOpen.Window().Advance(0.1);
      return *card;
    }
    throw std::runtime_error("no such card");
  }
  // The middle of what help calls so.
  std::pair<float, float> Find(const controls::Card& card, const std::string& name) {
    const IRECT& all = card.GetRECT();
    IRECT found;
    // Tries the help text every 3 units and joins the cells that answer with the name. Two
    // separate spots with the same beginning would give a middle between them, so the name has to
    // fit one spot only.
    for (float y = all.T; y < all.B; y += 3) {
      for (float x = all.L; x < all.R; x += 3) {
        if (card.HintAt(x, y).starts_with(name)) found = found.Union({x, y, x + 3, y + 3});
      }
    }
    EXPECT_FALSE(found.Empty()) << name;
    return {found.MidX(), found.MidY()};
  }
  // Of the ground beside the letters: the sum of a small field.
  int Light(float x, float y) {
    mOpen.Window().Advance(0.05);
    int light = 0;
    for (int row = -9; row <= 9; ++row) {
      for (int column = -9; column <= 9; ++column) {
        // Adds red, green and blue of 19 by 19 pixels and leaves alpha out. All white would be 361
        // times 765, or 276,165. The field must lie inside the picture, at least 9 pixels from its
        // edges.
        const uint32_t c =
            mOpen.Graphics().Picture().Row(static_cast<int>(y) + row)[static_cast<int>(x) + column];
        light += static_cast<int>((c >> 16 & 255) + (c >> 8 & 255) + (c & 255));
      }
    }
    return light;
  }
  void Expect(controls::Card& card, const std::string& name) { Expect(card, name, Find(card, name)); }
  void Expect(controls::Card& card, const std::string& name, const std::pair<float, float>& place) {
    const auto [x, y] = place;
    mOpen.Window().MoveTo(x, y);
    const int lit = Light(x, y);
    mOpen.Window().Press(x, y);
    EXPECT_LT(Light(x, y), lit) << name;
    mOpen.Window().Release();
    mOpen.Graphics().FinishEdits();  // a menu that it has opened
    // Closing a menu may leave the pointer elsewhere, so it goes back to where the first light was
    // measured.
    mOpen.Window().MoveTo(x, y);
    EXPECT_EQ(Light(x, y), lit) << name;
    // Out of the way, so that it can't cover the card that comes next.
    card.Hide(true);
  }

  OpenVelmora mOpen;
};

// Each of these leaves its card as it is.
TEST_F(HeldButtons, DarkenOnEveryCard) {
  Expect(Open<SampleSlicerOverlay>(), "Zoom In");
  Expect(Open<SampleEditorOverlay>(), "Zoom Out");
  Expect(Open<ImageSampleOverlay>(), "Mirror Horizontal");
  Expect(Open<LinkMatrixOverlay>(), "Add LFO Link");
  SettingsOverlay& settings = Open<SettingsOverlay>();
  const IRECT scale = settings.ValueOf("UI Scale");
  Expect(settings, "UI Scale", {scale.MidX(), scale.MidY()});
  Expect(Open<blocks::CustomWaveEditor>(), "Zoom In");
  controls::Card& spectrum = Open<SpectralDisplayOverlay>();
  const auto [x, y] = Find(spectrum, "Spectrometer Settings");
  mOpen.Window().Click(x, y);
  Expect(spectrum, "Blackman-Harris");  // it is chosen
}

TEST_F(HeldButtons, DarkenOnTheFilmsCardThatTheyWiden) {
  VideoSampleOverlay& films = Open<VideoSampleOverlay>();
  const auto [x, y] = Find(films, "Expand");
  mOpen.Window().Press(x, y);
  // The card is already wide while the button is held, so a picture from before the press would
  // show something else at this place. The held light is therefore compared with the light after
  // the release.
  const int held = Light(x, y);
  EXPECT_TRUE(films.GetRECT().W() > 1000);
  mOpen.Window().Release();
  EXPECT_GT(Light(x, y), held);
}

}  // namespace
}  // namespace editor
