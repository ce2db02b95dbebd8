/*
 * Opens the spectrum card in a whole instrument and checks its picture, how it shares the mouse
 * with the controls under it, and its settings. The fixture finds the card among the window's
 * controls, and the tests show or hide it by its button. For the picture, sound and window are
 * driven in turn and pixels are read back; the other tests press, pull and scroll at places taken
 * from the card's own rectangles.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "controls/knob.h"
#include "editor/open_window.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

class SpectrumCard : public testing::Test {
 protected:
  SpectrumCard() {
    for (int i = 0; i < G().NControls() && !mCard; ++i)
      mCard = dynamic_cast<SpectralDisplayOverlay*>(G().GetControl(i));
    mOpen.Window().Advance(0.1);
  }
  IGraphics& G() { return mOpen.Graphics(); }
  void Toggle() {  // "SPECTRAL"
    mOpen.Window().Click(*G().GetControlWithTag(Tag::kSpectral));
    mOpen.Window().Advance(0.05);
  }
  void SetOpacity(float opacity) {
    mOpen.velmora.ChangeSettings([=](Settings& settings) { settings.spectralOpacity = opacity; });
  }
  // Runs sound and window side by side, 735 frames to a sixtieth of a second, which is 44100 a
  // second. The inputs stay at zero, so what is heard comes from the synth. The short sleep gives
  // real time to work done on other threads.
  void Play(double seconds) {
    std::vector<double> samples(4 * 735);
    double* in[] = {&samples[0], &samples[735]};
    double* out[] = {&samples[2 * 735], &samples[3 * 735]};
    for (int i = 0; i < 60 * seconds; ++i) {
      mOpen.velmora.AppProcess(in, out, 735);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      mOpen.Window().Advance(1. / 60);
    }
  }
  // Where the newest sound is the strongest, or -1 when nothing is seen.
  float BrightestLine() {
    // Looks at a single column of pixels three from the right edge, and keeps two lines away from
    // top and bottom. Light is the sum of the three colours, from 0 to 765.
    const IRECT plot = mCard->PlotRect();
    const Surface& picture = G().Picture();
    int best = -1, most = 200;  // more than the lines of the grid
    for (int y = static_cast<int>(plot.T) + 2; y < plot.B - 2; ++y) {
      const uint32_t c = picture.Row(y)[static_cast<int>(plot.R) - 3];
      const int light = static_cast<int>((c >> 16 & 255) + (c >> 8 & 255) + (c & 255));
      if (light > most) most = light, best = y;
    }
    return static_cast<float>(best);
  }

  OpenVelmora mOpen;
  SpectralDisplayOverlay* mCard = nullptr;
};

TEST_F(SpectrumCard, ShowsWhatSoundsHoweverOftenItIsHidden) {
  Toggle();
  ASSERT_FALSE(mCard->IsHidden());
  Play(0.3);
  EXPECT_EQ(BrightestLine(), -1) << "silence is dark";
  // Key 69 is A4, the name that the crosshair has to give for the brightest line. The note is
  // never released, so it must be found again after each hiding.
  mOpen.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(69, 100));
  for (int time = 0; time < 4; ++time) {
    Play(0.4);
    // Its columns are made beside the window.
    EXPECT_TRUE(Eventually([this] { return mCard->Crosshair(BrightestLine()).ends_with("(A4)"); },
                           [this] { Play(1. / 60); }))
        << mCard->Crosshair(BrightestLine());
    Toggle();
    EXPECT_TRUE(mCard->IsHidden());
    Toggle();
  }
}

TEST_F(SpectrumCard, HandsReachThroughASeeThroughOne) {
  const int cut = BlockParamIndex(2, BlockParam::kCutoff);
  // Searches anew at each call and takes the first visible control that is bound to the parameter;
  // hidden ones with the same binding are passed over.
  const auto knob = [&]() -> IControl& {
    for (int i = 0; i < G().NControls(); ++i)
      if (G().GetControl(i)->GetParamIdx() == cut && !G().GetControl(i)->IsHidden())
        return *G().GetControl(i);
    throw std::runtime_error("no knob");
  };
  // Pulls downwards in six moves, which lowers the value, and returns the place so that it can be
  // clicked again.
  const auto turn = [&] {
    const IRECT box = knob().GetTargetRECT();
    const float x = box.MidX(), y = box.T + 0.45f * box.H();
    mOpen.Window().Press(x, y);
    for (int way = 10; way <= 60; way += 10) mOpen.Window().MoveTo(x, y + static_cast<float>(way));
    mOpen.Window().Release();
    mOpen.Window().Advance(1);
    return std::pair(x, y);
  };
  const double before = mOpen.Value(cut);
  Toggle();
  // If the knob were not wholly under the card, the pull could reach it without passing through.
  ASSERT_TRUE(mCard->GetRECT().Contains(knob().GetTargetRECT()));
  turn();
  EXPECT_EQ(mOpen.Value(cut), before) << "an opaque one takes all";
  Toggle();
  // The opacity is changed while the card is hidden, so the card is opened with it.
  SetOpacity(0.94f);
  Toggle();
  const auto [x, y] = turn();
  const double turned = mOpen.Value(cut);
  EXPECT_LT(turned, before);
  // The six moves of the pull must come back together.
  mOpen.velmora.UndoParamChange();
  EXPECT_EQ(mOpen.Value(cut), before) << "one step";
  mOpen.velmora.RedoParamChange();
  EXPECT_EQ(mOpen.Value(cut), turned);
  mOpen.Window().Click(x, y);
  mOpen.Window().Click(x, y);
  EXPECT_EQ(mOpen.Value(cut), before) << "a double click resets";
  const float top = knob().GetRECT().T;
  // The wheel turns over the card, yet what lies under it has to scroll.
  mOpen.Window().Wheel(mCard->GetRECT().L + 12, 700, -3);
  mOpen.Window().Advance(1);
  EXPECT_NE(knob().GetRECT().T, top);
}

TEST_F(SpectrumCard, ItsSettingsAreKeptAndSilenceTheKeys) {
  Toggle();
  // With the settings closed the window takes the key; while they are open it must not, and after
  // Escape it does again.
  EXPECT_TRUE(mOpen.Window().Key('A'));
  const IRECT box = mCard->GetRECT();
  mOpen.Window().Click(box.R - 55, box.T + 20);
  EXPECT_FALSE(mOpen.Window().Key('A'));
  const IRECT speeds = mCard->RowRect(1), floor = mCard->RowRect(5);
  mOpen.Window().Click(speeds.R - 30, speeds.T + 36);
  EXPECT_EQ(mOpen.velmora.mSettings.spectralFPS, 120);
  // Pulling 300 pixels to the left lowers the floor at once in the look of the card. The stored
  // setting is compared after the release.
  mOpen.Window().Press(floor.MidX(), floor.T + 30);
  mOpen.Window().MoveTo(floor.MidX() - 300, floor.T + 30);
  EXPECT_LT(mCard->Look().floor, -95);
  mOpen.Window().Release();
  EXPECT_EQ(mOpen.velmora.mSettings.spectralGating, mCard->Look().floor);
  mOpen.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_FALSE(mCard->IsHidden()) << "the settings go first";
  EXPECT_TRUE(mOpen.Window().Key('A'));
}

}  // namespace
}  // namespace editor
