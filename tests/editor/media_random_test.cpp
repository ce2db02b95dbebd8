/*
 * Throws 250 random steps at the picture, film and spectrum cards while audio, idle work and
 * drawing go on. Two small files made at the start serve as material, a drawn cross and a film.
 * There is hardly a check in the loop: the test passes if it gets through the steps and the window
 * can then be destroyed in whatever state they left it.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <thread>

#include "editor/films/video_sample_overlay.h"
#include "editor/open_window.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/media/video_media.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

std::string SmallFilm() {
  using namespace VelmoraVideoMedia;
  const std::string path = std::string(std::getenv("VELMORA_DATA_ROOT")) + "/small.mp4";
  std::string error;
  const auto writer = CreateWriter(path, 64, 48, 25, 48000, 1, error);
  const Frame frame{64, 48, 0, std::vector<uint8_t>(64 * 48 * 4, 200)};
  const std::vector<float> sound(1920, 0.2f);
  // 50 frames at 25 a second make two seconds. 48000 / 25 is 1920, so each frame brings its own
  // stretch of sound, placed at 1920 * n.
  for (int n = 0; n < 50; ++n) {
    // The writer may not be ready yet, and the same frame is offered until it is taken. Skipping
    // it would leave a gap.
    while (writer->AppendVideoFrame(frame, n, error) == AppendResult::NotReady) {
    }
    while (writer->AppendAudio(sound.data(), 1920, 1920 * n, error) == AppendResult::NotReady) {
    }
  }
  writer->MarkVideoFinished(error);
  writer->MarkAudioFinished(error);
  EXPECT_TRUE(writer->Finish(error)) << error;
  return path;
}

// Hands, undo and other sounds come at any moment of a drag, an analysis, a take or an export. The window is
// closed in the middle of it. Another run: --gtest_shuffle --gtest_random_seed=N.
TEST(PicturesAndFilms, EndCleanlyWhateverHappens) {
  OpenVelmora open({900, 800, 1, "resources"});
  IGraphics& g = open.Graphics();
  HeadlessWindow& window = open.Window();
  // Without shuffling, random_seed() is 0, so the usual run always takes the same steps.
  std::minstd_rand random(1 + static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed()));
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  // Gathered once and used to the end, so these controls have to live as long as the window.
  std::vector<Card*> cards;
  for (int i = 0; i < g.NControls(); ++i) {
    IControl* control = g.GetControl(i);
    if (dynamic_cast<ImageSampleOverlay*>(control) || dynamic_cast<VideoSampleOverlay*>(control) ||
        dynamic_cast<SpectralDisplayOverlay*>(control))
      cards.push_back(static_cast<Card*>(control));
  }
  ASSERT_EQ(cards.size(), 3u);
  const std::string picture = std::string(std::getenv("VELMORA_DATA_ROOT")) + "/cross.svg";
  std::ofstream(picture) << "<svg xmlns='http://www.w3.org/2000/svg' width='60' height='40'>"
                            "<path d='M5 5L55 35M55 5L5 35' stroke='white' stroke-width='4'/></svg>";
  const std::string film = SmallFilm();
  std::vector<double> samples(4 * 256);
  // Four stretches of 256 samples in one vector: two channels in, two out. It must not grow, or
  // the pointers would dangle.
  double* in[] = {&samples[0], &samples[256]};
  double* out[] = {&samples[512], &samples[768]};

  for (int step = 0; step < 250; ++step) {
    // 0 to 7 have cases of their own, so half of the steps go to the mouse.
    switch (pick(16)) {
      case 0:
        g.OnDrop({pick(2) ? picture : film}, static_cast<float>(pick(900)), static_cast<float>(pick(800)));
        break;
      case 1:
        open.velmora.Samples().LoadSampleFile(pick(2), film);
        open.velmora.SendParameterValueFromUI(BlockParamIndex(pick(2), BlockParam::kWaveform), 1);
        break;
      case 2:
        open.velmora.Samples().ReEditImageSample(pick(2));
        break;
      case 3:
        window.Click(*g.GetControlWithTag(pick(2) ? Tag::kSpectral : Tag::kVideoSynth));
        break;
      case 4:
        if (pick(2)) {
          open.velmora.UndoParamChange();
        } else {
          open.velmora.RedoParamChange();
        }
        break;
      case 5:
        // One step in 128, about twice in a run, since a reset clears away what the others have
        // built up.
        if (pick(8) == 0) open.velmora.ResetToDefaults();
        break;
      case 6:
        open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(40 + pick(40), 100));
        break;
      case 7:
        if (g.IsDialogOpen()) g.AnswerDialog(pick(2) ? "" : "OK");
        window.Key(pick(2) ? int{iplug::kVK_ESCAPE} : 'A');
        break;
      default: {  // a press on a card, or a pull that may not end
        const Card& card = *cards[static_cast<size_t>(pick(3))];
        // A hidden card still gets its turn, with a press anywhere in the window.
        const IRECT box = card.IsHidden() ? g.GetBounds() : card.GetRECT();
        const float x = box.L + static_cast<float>(pick(1000)) * box.W() / 1000;
        // A third of the presses fall into the top 40 of the box, the others anywhere in it.
        const float y = pick(3) == 0 ? box.T + static_cast<float>(pick(40))
                                     : box.T + static_cast<float>(pick(1000)) * box.H() / 1000;
        window.Press(x, y);
        if (pick(2))
          window.MoveTo(x + static_cast<float>(pick(200) - 100), y + static_cast<float>(pick(200) - 100));
        // In one case of four the button stays down, so the next step comes in the middle of a
        // drag.
        if (pick(4)) window.Release();
        if (pick(4) == 0) window.Wheel(x, y, static_cast<float>(pick(7) - 3));
      }
    }
    for (int i = pick(4); i > 0; --i) open.velmora.AppProcess(in, out, 256);
    open.velmora.OnIdle();
    window.Advance(1. / 60);
    // Window time is simulated, but work on other threads needs real time. Pauses of 0 to 7
    // milliseconds let it finish at varying moments.
    if (pick(3) == 0) std::this_thread::sleep_for(std::chrono::milliseconds(pick(8)));
  }
}

}  // namespace
}  // namespace editor
