/*
 * Takes a picture through its whole life as a sample: dropped on a block's display, changed on the
 * card, previewed, imported, undone, saved and edited again. The fixture writes a small SVG file
 * and drops it, so each test starts with a card that is still loading and calls Load before it
 * touches anything. Two tests make the import fail, by a full disk and by a deleted picture, and
 * check that the block keeps what it had.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "blocks/waves/wave_menu.h"
#include "editor/open_window.h"
#include "editor/pictures/image_sample_overlay.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "patience.h"
#include "support/files.h"
#include "support/full_disk.h"

namespace editor {
namespace {

namespace fs = std::filesystem;

// A picture is dropped on the first block's display, and its editor opens.
class PictureCard : public testing::Test {
 protected:
  PictureCard() {
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before Drop hands it over.
    std::ofstream(mPicture) << "<svg xmlns='http://www.w3.org/2000/svg' width='300' height='200'>"
                               "<rect width='300' height='200' fill='#123'/>"
                               "<circle cx='90' cy='60' r='40' fill='#fd4'/>"
                               "<path d='M0 200 L120 90 L300 180 V200Z' fill='#7b9'/></svg>";
    for (int i = 0; i < G().NControls() && !mCard; ++i)
      mCard = dynamic_cast<ImageSampleOverlay*>(G().GetControl(i));
    Drop();
  }
  IGraphics& G() { return mOpen.Graphics(); }
  // Drops on the first display found among the controls. Tests call it again after an import has
  // hidden the card.
  void Drop() {
    mOpen.Window().Advance(0.1);
    for (int i = 0; i < G().NControls(); ++i) {
      if (auto* display = dynamic_cast<blocks::WaveformMenu*>(G().GetControl(i))) {
        const IRECT box = display->GetRECT();
        return G().OnDrop({mPicture.string()}, box.MidX(), box.MidY());
      }
    }
  }
  bool Comes(const std::function<bool()>& holds) { return mOpen.Until(holds); }
  // The picture is there once it has a width.
  bool Load() {
    return Comes([this] { return mCard->Shown().width > 0; });
  }
  void Click(PictureSpot spot) {
    const IRECT box = mCard->Places().Of(spot);
    mOpen.Window().Click(box.MidX(), box.MidY());
  }
  void Pull(PictureSpot spot, float dx, float dy) {
    const IRECT box = mCard->Places().Of(spot);
    mOpen.Window().Press(box.MidX(), box.MidY());
    mOpen.Window().MoveTo(box.MidX() + dx, box.MidY() + dy);
    mOpen.Window().Release();
  }
  const BlockSample& Sample() { return mOpen.velmora.Block(0).mSample; }
  // Plays one note for 0.46 seconds and gives its peak, so it needs a block that sounds by itself.
  double Loudness() {  // of a note
    mOpen.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    const double loudest = mOpen.Play(0.46).Peak();
    mOpen.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
    return loudest;
  }

  OpenVelmora mOpen;
  // The variable is set while mOpen is built, so this member has to stay below it.
  fs::path mPicture = fs::path(std::getenv("VELMORA_DATA_ROOT")) / "Evening.svg";
  ImageSampleOverlay* mCard = nullptr;
};

TEST_F(PictureCard, APhotoBecomesASampleAndOpensAsItWasLeft) {
  ASSERT_FALSE(mCard->IsHidden());
  ASSERT_TRUE(Load());
  Click(PictureSpot::kRotateLeft);
  ASSERT_TRUE(Comes([this] { return mCard->Shown().turn != kUpright; }));
  Pull(PictureSpot::kContrast, 120, 0);
  Pull(PictureSpot::kHighEnd, 0, 150);
  const ImageSampleParameters settings = mCard->Settings();
  EXPECT_GT(settings.contrast, 1.1f);
  EXPECT_LT(settings.highNote, 130);
  // The card takes the key, so an undo behind it can't change the sound unseen.
  EXPECT_TRUE(mOpen.Window().Key('Z', {.C = true})) << "undo changes nothing that the card hides";
  EXPECT_TRUE(mCard->Settings() == settings);

  Click(PictureSpot::kPlay);
  EXPECT_TRUE(Comes([this] { return mOpen.velmora.IsPreviewPlaying(); }));
  // Listening alone must not give the block a sample.
  EXPECT_TRUE(Sample().samplePath.empty());
  Click(PictureSpot::kImport);
  ASSERT_TRUE(Comes([this] { return !Sample().samplePath.empty(); }));
  EXPECT_TRUE(mCard->IsHidden());
  EXPECT_FALSE(mOpen.velmora.IsPreviewPlaying());
  EXPECT_EQ(fs::path(Sample().samplePath).filename(), "image_Evening.wav");
  const int wave = BlockParamIndex(0, BlockParam::kWaveform);
  EXPECT_EQ(mOpen.Value(wave), 10);
  EXPECT_GT(Loudness(), 0.01);

  mOpen.velmora.UndoParamChange();
  EXPECT_TRUE(Sample().samplePath.empty() && Sample().imagePath.empty());
  EXPECT_NE(mOpen.Value(wave), 10) << "one step for all of it";
  mOpen.velmora.RedoParamChange();
  EXPECT_EQ(mOpen.Value(wave), 10);

  iplug::IByteChunk sound;  // as after a restart
  ASSERT_TRUE(mOpen.velmora.SerializeState(sound));
  // Clears the sample first, so that the note below can only sound if the saved state brings it
  // back.
  mOpen.velmora.Samples().ClearSampleFile(0);
  EXPECT_GT(mOpen.velmora.UnserializeState(sound, 0), 0);
  EXPECT_GT(Loudness(), 0.01);

  mOpen.velmora.Samples().ReEditImageSample(0);
  ASSERT_FALSE(mCard->IsHidden());
  ASSERT_TRUE(Load());
  EXPECT_NEAR(mCard->Settings().contrast, settings.contrast, 1e-4);
  EXPECT_EQ(mCard->Settings().highNote, settings.highNote);
  // The turn has to survive with the sliders' values, as the card opens from what was stored with
  // the sample.
  EXPECT_NE(mCard->Shown().turn, kUpright);
  Click(PictureSpot::kCancel);
  EXPECT_TRUE(mCard->IsHidden());
}

// Each import is a sample of its own, and nobody else's files change.
TEST_F(PictureCard, ImportsReplaceNothing) {
  std::string picture;
  ASSERT_TRUE(ReadFile(mPicture, 10000, picture));
  std::map<fs::path, std::string> before;
  for (int time = 0; time < 4; ++time) {
    // The constructor has already made the first drop.
    if (time > 0) Drop();
    ASSERT_TRUE(Load());
    const std::string old = Sample().samplePath;
    Pull(PictureSpot::kExposure, 20, 0);
    {
      // The work isn't saved meanwhile: the box that tells of its trouble would lie over the card.
      mOpen.velmora.FinishAutosave();
      // Lasts to the end of this block, so the first import meets a full disk and the second,
      // after the brace, doesn't.
      const FullDisk disk(1000);
      Click(PictureSpot::kImport);
      // Until would run the instrument's idle ticks as well. Here only window time passes while
      // the disk is full.
      ASSERT_TRUE(Eventually([this] { return mCard->Shown().sound && !mCard->IsImporting(); },
                             [this] { mOpen.Window().Advance(0.02); }));
    }
    EXPECT_FALSE(mCard->IsHidden()) << "it says why";
    EXPECT_EQ(Sample().samplePath, old);
    Click(PictureSpot::kImport);
    ASSERT_TRUE(Comes([&] { return Sample().samplePath != old; }));
    std::string now;
    // Compares every earlier sample byte for byte, so an import that wrote over an old file would
    // show.
    for (const auto& [path, bytes] : before) {
      ASSERT_TRUE(ReadFile(path, 10'000'000, now));
      EXPECT_TRUE(now == bytes) << path;
    }
    ASSERT_TRUE(ReadFile(Sample().samplePath, 10'000'000, now));
    before[Sample().samplePath] = now;
    const auto files = fs::directory_iterator(fs::path(Sample().samplePath).parent_path());
    // After the third import, with time at 2, six files are expected. Since each round also had a
    // failed try, this shows that failures leave no remains.
    EXPECT_EQ(std::distance(begin(files), end(files)), 2 * (time + 1)) << "a sample and its link for each";
  }
  std::string now;
  ASSERT_TRUE(ReadFile(mPicture, 10000, now));
  EXPECT_EQ(now, picture);
}

// Whatever goes wrong, the block plays on, and the card says why.
TEST_F(PictureCard, APictureThatIsGoneIsNoSample) {
  ASSERT_TRUE(Load());
  // The card has already loaded the picture, but the import must still fail once the file is gone.
  fs::remove(mPicture);
  Click(PictureSpot::kImport);
  ASSERT_TRUE(Comes([this] { return mCard->Shown().sound && !mCard->IsImporting(); }));
  EXPECT_FALSE(mCard->IsHidden());
  EXPECT_TRUE(Sample().samplePath.empty());
  for (int key = 0; key < 12; ++key) {  // no note is left: nothing to hear
    const IRECT box = mCard->Places().Key(key);
    mOpen.Window().Click(box.MidX(), box.B - 3);
  }
  // Each click has switched off one of the twelve keys, so no bit remains in the mask.
  EXPECT_EQ(mCard->Settings().pitchClassMask, 0);
  Click(PictureSpot::kPlay);
  ASSERT_TRUE(Comes([this] { return !mCard->Shown().error.empty(); }));
  Pull(PictureSpot::kContrast, 60, 0);
  // The spectrum is made later than the setting changes, so this waits until it carries the new
  // contrast. An earlier error must not stop it.
  EXPECT_TRUE(Comes([this] {
    return mCard->Shown().spectrum->settings.contrast == mCard->Settings().contrast;
  })) << "the spectrum still follows";
  mOpen.velmora.ResetToDefaults();
  EXPECT_TRUE(mCard->IsHidden()) << "it was meant for the old sound";
}

}  // namespace
}  // namespace editor
