/*
 * Throws random input at the whole editor, repeatably by seed, and checks that no key stays
 * pressed afterwards. One class owns the random numbers, the files to drop and the audio buffers,
 * and does one action per call, followed by some time in the window, an idle tick and a block of
 * audio. The test makes 250 such calls for each of four seeds, then ends whatever may rightly hold
 * a note and looks at the keys.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "editor/open_window.h"
#include "instrument/core/song/song_desk.h"
#include "support/wav_writer.h"

namespace editor {
namespace {

using namespace iplug::igraphics;

// Presses, pulls, drops, turns, resizes and takes back whatever is there, and now and then closes the window
// in the middle of it.
class CardHand {
 public:
  // Prepares three kinds of drop: a short sound, a text and a picture that isn't written here.
  // VELMORA_DATA_ROOT has to be set. The window is kept by reference and must outlive the hand.
  CardHand(OpenVelmora& open, unsigned seed) : mOpen(open), mRandom(seed) {
    const std::filesystem::path folder = std::getenv("VELMORA_DATA_ROOT");
    const std::vector<float> sound(2000, 0.2f);
    WriteWav(folder / "hit.wav", WavFormat::Pcm16, 1, 48000, sound.data(), sound.size());
    std::ofstream(folder / "notes.txt") << "nothing";
    mFiles = {(folder / "hit.wav").string(), (folder / "notes.txt").string(), (folder / "gone.png").string()};
  }

  void Act() {
    HeadlessWindow& window = mOpen.Window();
    const float x = Anywhere(mOpen.Graphics().Width()), y = Anywhere(mOpen.Graphics().Height());
    // A dialog is answered about half the time, so other actions also happen while one is open.
    if (mOpen.Graphics().IsDialogOpen() && Below(2)) mOpen.Graphics().AnswerDialog("OK");
    constexpr int kOpeners[] = {Tag::kLogo,    Tag::kBigKeys,    Tag::kSettings,      Tag::kSpectral,
                                Tag::kEffects, Tag::kMacrosCard, Tag::kVideoSynth,    Tag::kHelp,
                                Tag::kSong,    Tag::kMoreLinks,  Tag::kPitchRangeText};
    // Numbers 8 to 11 fall to the default, so a third of the actions move the pointer. Press and
    // release are separate cases, so a press can last through other actions.
    switch (Below(12)) {
      case 0: {
        const IControl& opener = *mOpen.Graphics().GetControlWithTag(kOpeners[Below(std::size(kOpeners))]);
        if (!opener.IsHidden()) window.Click(opener);
        break;
      }
      case 1:
        window.Press(x, y);
        break;
      case 2:
        window.Release();
        break;
      case 3:
        window.Wheel(x, y, static_cast<float>(Below(5)) - 2);
        break;
      case 4:
        window.Key(iplug::kVK_ESCAPE);
        break;
      case 5:
        // Only a zero goes on, which leaves one drop in 36 actions.
        if (Below(3)) break;  // or its questions cover everything
        mOpen.Graphics().OnDrop({mFiles[static_cast<size_t>(Below(3))]}, x, y);
        break;
      case 6:
        mOpen.Graphics().Resize(450 + Below(1400), 350 + Below(900),
                                0.5f + 0.25f * static_cast<float>(Below(4)));
        break;
      case 7:
        if (Below(2)) {
          mOpen.velmora.UndoParamChange();
        } else {
          mOpen.velmora.RedoParamChange();
        }
        break;
      default:
        window.MoveTo(x, y);
    }
    window.Advance(0.05 * Below(8));
    mOpen.velmora.IdleTick();
    mOpen.velmora.AppProcess(mIn, mOut, 64);
  }

 private:
  // Gives 0 to most - 1; most must not be zero.
  int Below(size_t most) { return static_cast<int>(mRandom() % most); }
  float Anywhere(int size) { return static_cast<float>(Below(static_cast<size_t>(size))); }

  OpenVelmora& mOpen;
  std::mt19937 mRandom;
  std::vector<std::string> mFiles;
  // One buffer for two inputs and two outputs of 64 frames each. It must be declared before the
  // pointers below, which are set from its elements.
  std::vector<double> mSound = std::vector<double>(256);
  double* mIn[2] = {&mSound[0], &mSound[64]};
  double* mOut[2] = {&mSound[128], &mSound[192]};
};

TEST(CardHands, OverCardsRingDropsAndSizesLeaveNoNoteBehind) {
  for (unsigned seed = 1; seed <= 4; ++seed) {
    OpenVelmora open({1300, 900, 1, "resources"});
    CardHand hand(open, seed);
    for (int i = 0; i < 250; ++i) hand.Act();
    open.velmora.CloseWindow();
    // Hold and the sequencer may have been left on and would keep keys down with good reason. The
    // short Play() after them lets the ends of notes be processed.
    open.velmora.SetHold(false);
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
    open.Play(0.01);
    for (int key = 0; key < 128; ++key)
      EXPECT_FALSE(open.velmora.IsKeyVisuallyPressed(key)) << seed << ": " << key;
  }
}

}  // namespace
}  // namespace editor
