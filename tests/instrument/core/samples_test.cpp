/*
 * Follows samples from a file path to the blocks that play them, and on through saving, undo,
 * copying and moved folders. The fixture writes small WAV files with a constant level per channel,
 * so one value from a block's buffer tells which file it holds. Further tests use SampleFinder
 * directly to see which file a stored path leads to, and when a mere namesake is offered. The last
 * group covers the link between a sample and its picture or film, which is kept in text files
 * beside the sample or guessed from names.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "instrument/core/saved_sound.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/files.h"
#include "support/temporary_folder.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;
using P = BlockParam;

namespace {

// The frame holds one value per channel and is repeated 100 times, so {1, 0} makes a stereo file
// with 1 on the left and 0 on the right throughout.
void PutWav(const fs::path& path, std::vector<float> frame) {
  std::vector<float> samples;
  for (int i = 0; i < 100; ++i) samples.insert(samples.end(), frame.begin(), frame.end());
  ASSERT_TRUE(WriteWav(path, WavFormat::Float32, static_cast<int>(frame.size()), 44100, samples.data(), 100));
}

TEST(SamplePaths, AreMadePlain) {
  const struct {
    const char *text, *plain;
  } cases[] = {
      {"  \"file:///Users/me/My%20Kick.wav\"\r\n", "/Users/me/My Kick.wav"},
      {"file:///C:/Samples/a.wav", "C:/Samples/a.wav"},
      {"file://server/a.wav", "server/a.wav"},
      {"<a.wav>", "a.wav"},
      {"'a.wav'", "a.wav"},
      {"'a.wav", "'a.wav"},
      {"\"\"", ""},
      {"%41%42", "AB"},
      {"100%", "100%"},
      {"50%2", "50%2"},
      {"%zz%+4", "%zz%+4"},
      {"a%00b", "a%00b"},
      {"a.wav\nb.wav", "a.wav"},
      {"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(CleanFilePath(c.text), c.plain) << c.text;
  const TemporaryFolder folder;
  // A file that really has %20 in its name exists here, so its path must not be decoded.
  const std::string percent = (folder / "Loop%2050.wav").string();
  ASSERT_TRUE(WriteFile(percent, "x"));
  EXPECT_EQ(CleanFilePath(percent), percent);
}

// Gives every test a fresh folder and instrument. The instrument is declared last and is therefore
// destroyed first, before the folder with its files.
class Samples : public ::testing::Test {
 protected:
  float Level(int block) const {
    const auto& sample = velmora->Block(block).mSample.sampleBuffer.Newest();
    // Gives -1 for a block without a sample, a level that no file in these tests has.
    return sample ? sample->left[50] : -1;
  }
  const SampleSource& Source(int block) const { return velmora->Block(block).mSample; }
  std::string Wav(const std::string& name, std::vector<float> frame) {
    PutWav(mFolder / name, std::move(frame));
    return (mFolder / name).string();
  }
  // Only selects the sample waveform; no note is started.
  void Play(int block) { velmora->GetParam(BlockParamIndex(block, P::kWaveform))->Set(kSampleWave); }

  TemporaryFolder mFolder;
  const std::unique_ptr<Velmora> velmora = MakePlug({});
};

TEST_F(Samples, OfSeveralChannelsBecomeTheirMean) {
  EXPECT_TRUE(velmora->Samples().LoadSampleFile(0, Wav("stereo.wav", {1, 0})));
  EXPECT_EQ(Level(0), 0.5f);
  EXPECT_TRUE(velmora->Samples().LoadSampleFile(1, Wav("three.wav", {0.9f, 0, 0})));
  // 0.9 over three channels is 0.3. Taking just the first two would give 0.45.
  EXPECT_NEAR(Level(1), 0.3f, 1e-6);
  const auto track = velmora->Samples().LoadSampleBufferFromFile(Wav("four.wav", {0.1f, 0.2f, 0.3f, 0.4f}));
  ASSERT_TRUE(track);
  EXPECT_EQ(track->channelCount, 4);
  // Loading the buffer directly keeps the channels apart: right is the second one, not a mean.
  EXPECT_EQ(track->right[0], 0.2f);
}

TEST_F(Samples, ThatAreMissingKeepTheirPlaceUntilTheyAreBack) {
  // The %20 belongs to the name and has to survive saving and restoring undecoded.
  const std::string path = Wav("a%20b.wav", {0.25f});
  Play(2);
  EXPECT_TRUE(velmora->Samples().LoadSampleFile(2, path));
  const auto saved = Saved(*velmora);
  fs::rename(path, path + ".away");

  const auto other = MakePlug({});
  EXPECT_GT(other->UnserializeState(saved, 0), 0);
  EXPECT_TRUE(other->Block(2).mSample.sampleMissing);
  EXPECT_EQ(other->Block(2).mSample.samplePath, path);
  // Saving while the file is away must give the same bytes, or the next save would lose the
  // sample's place.
  EXPECT_EQ(Difference(Saved(*other), saved), -1);

  fs::rename(path + ".away", path);
  other->UnserializeState(saved, 0);
  EXPECT_FALSE(other->Block(2).mSample.sampleMissing);
  EXPECT_TRUE(other->Block(2).mSample.sampleBuffer.Newest());
}

// A stick that is away, while some pack has a file of the same name.
TEST_F(Samples, AreLentByANamesakeButNeverReplacedByIt) {
  const std::string path = Wav("stick/kick.wav", {0.25f});
  // The other level, 0.75 against 0.25, shows which of the two files was read.
  PutWav(velmora->mFolders->importedSamples / "Pack/kick.wav", {0.75f});
  Play(0);
  ASSERT_TRUE(velmora->Samples().LoadSampleFile(0, path));
  const auto saved = Saved(*velmora);
  fs::rename(path, path + ".away");

  const auto other = MakePlug({});
  other->UnserializeState(saved, 0);
  EXPECT_EQ(other->Block(0).mSample.sampleBuffer.Newest()->left[50], 0.75f);
  EXPECT_FALSE(other->Block(0).mSample.sampleMissing);
  // Saved while the namesake stands in. It must still name the original, since the restore below
  // finds 0.25 once that file is back.
  const auto savedMeanwhile = Saved(*other);
  fs::rename(path + ".away", path);
  other->UnserializeState(savedMeanwhile, 0);
  EXPECT_EQ(other->Block(0).mSample.sampleBuffer.Newest()->left[50], 0.25f);
  // The pack lies in the instrument's data folders and not in mFolder, so it has to be removed
  // here, or later tests could find it.
  fs::remove_all(velmora->mFolders->importedSamples / "Pack");
}

TEST_F(Samples, ThatCantBeReadCanBeUndone) {
  velmora->Samples().LoadSampleFile(0, Wav("a.wav", {0.5f}));
  EXPECT_FALSE(velmora->Samples().LoadSampleFile(0, "/no/such.wav"));
  EXPECT_TRUE(Source(0).sampleMissing);
  // The failed load is a step of its own, so one undo brings back a.wav.
  EXPECT_TRUE(velmora->UndoParamChange());
  EXPECT_EQ(Level(0), 0.5f);
}

TEST_F(Samples, AreReadOnceForAllWhoPlayThem) {
  const std::string path = Wav("a.wav", {0.5f});
  velmora->Samples().LoadSampleFile(0, path);
  velmora->Samples().LoadSampleFile(1, path);
  const auto& first = velmora->Block(0).mSample.sampleBuffer.Newest();
  // Compares the pointers and not the contents: both blocks share one buffer.
  EXPECT_EQ(first, velmora->Block(1).mSample.sampleBuffer.Newest());
  // The same path now has two channels, so the file differs in size even if its time should be the
  // same.
  PutWav(path, {0.75f, 0.75f});  // another file now
  velmora->Samples().LoadSampleFile(1, path);
  EXPECT_EQ(Level(1), 0.75f);
  // Block 0 holds on to the old buffer, whatever happened to the file.
  EXPECT_EQ(Level(0), 0.5f);
}

TEST_F(Samples, GoAlongWithAPastedBlock) {
  const std::string path = Wav("a.wav", {0.5f});
  velmora->Samples().LoadSampleFile(0, path);
  velmora->Samples().LoadSampleFile(1, Wav("b.wav", {0.25f}));
  // With the file gone, the paste has to take the loaded buffer along and cannot read it again.
  fs::remove(path);  // it still plays
  velmora->CopyAllParams(0, 5);
  EXPECT_EQ(Level(5), 0.5f);
  velmora->CopyAllParams(0, 1);
  EXPECT_EQ(Level(1), 0.5f) << "in place of its own";
}

TEST(MovedFolders, GiveEachBlockItsOwnSampleAgain) {
  const TemporaryFolder base;
  const DataFolders before(base / "old"), after(base / "new");
  const char* names[] = {"Samples/Kick.wav", "User Samples/Kick.wav", "User Samples/Drums/Kick.wav",
                         "Imported Samples/Pack/Kick.wav", "Recorded/Kick.wav"};
  // Only the new place has files, five with the same name, so the folders in the path must decide.
  for (const char* name : names) ASSERT_TRUE(WriteFile(after.root / name, name));
  SampleFinder finder(after);
  for (const char* name : names) {
    EXPECT_EQ(finder.Find((before.root / name).string()), (after.root / name).string());
  }
  // Backslashes and a foreign root must not hinder the search, whatever the platform.
  EXPECT_EQ(finder.Find("C:\\Velmora\\User Samples\\Drums\\Kick.wav"),
            (after.userSamples / "Drums/Kick.wav").string());
  EXPECT_EQ(finder.Find("/x/Factory Samples/Kick.wav"), (after.samples / "Kick.wav").string());
  // A bare name has no folder to go by, and the one in User Samples is taken.
  EXPECT_EQ(finder.Find("Kick.wav"), (after.userSamples / "Kick.wav").string());
  const std::string gone = "/somewhere/else/Kick.wav";
  EXPECT_EQ(finder.Find(gone), gone) << "another one is no replacement";
  // Find gives back a path it cannot place unchanged, while FindNamesake settles for the name
  // alone.
  EXPECT_EQ(finder.FindNamesake(gone), (after.userSamples / "Kick.wav").string());
  EXPECT_EQ(finder.FindAny("/gone/No%20Kick.wav"), "/gone/No%20Kick.wav");
}

// The factory has files of the same names.
TEST(MovedFiles, OfTheUserAreNeverTakenForTheFactorys) {
  const TemporaryFolder base;
  const DataFolders folders(base / "Velmora");
  const auto put = [](const fs::path& file) { ASSERT_TRUE(WriteFile(file, "x")); };
  put(folders.samples / "Clap.wav");
  // Makes the folder on the disk exist, with only Clap.wav absent from it.
  put(base / "Disk/Samples/Snare.wav");
  // Two of these paths contain a folder called Samples that is not the factory's, so its name
  // alone must not lead there.
  for (const char* stored : {"Velmora/User Samples/Clap.wav", "Velmora/User Samples/Disk/Samples/Clap.wav",
                             "Velmora/Imported Samples/Clap.wav", "Disk/Samples/Clap.wav"}) {
    const std::string gone = (base / stored).string();
    EXPECT_EQ(SampleFinder(folders).Find(gone), gone);
  }

  const fs::path moved = folders.userSamples / "Drums/808/Clap.wav";
  put(folders.userSamples / "707/Clap.wav");
  put(moved);
  // Both user files are called Clap.wav, but only one lies in a folder 808 like the lost path, so
  // it wins over 707.
  EXPECT_EQ(SampleFinder(folders).FindNamesake((folders.userSamples / "808/Clap.wav").string()), moved);
}

TEST_F(Samples, RememberTheirPictureWithItsSettings) {
  const std::string sample = Wav("made.wav", {0.5f});
  const std::string image = (mFolder / "sun.png").string();
  ASSERT_TRUE(WriteFile(image, "png"));
  // Values other than the defaults, so that settings which were never stored would show in the
  // comparison at the end.
  ImageSampleParameters parameters;
  parameters.contrast = 2.5f;
  parameters.lowNote = 40;
  parameters.imprint = true;
  parameters.pitchClassMask = 0x0F0;
  velmora->Samples().LoadSampleFile(0, sample);
  ASSERT_TRUE(velmora->Samples().AttachImageToSample(0, image, &parameters, true, false));
  const std::string kept = Source(0).imagePath;
  EXPECT_EQ(fs::path(kept).parent_path(), velmora->mFolders->importedSamples / "Images");
  // Only the copy in Imported Samples is left, and the link must lead to it.
  fs::remove(image);

  const auto other = MakePlug({});
  // Another instrument and another block: the picture is remembered with the sample file and not
  // with the sound.
  other->Samples().LoadSampleFile(4, sample);
  EXPECT_EQ(other->Block(4).mSample.imagePath, kept);
  std::string found;
  ImageSampleParameters again;
  EXPECT_TRUE(other->Samples().ResolveImageForSample(sample, found, &again));
  EXPECT_EQ(again, parameters);
}

TEST(MediaLinks, AreTextThatOtherVersionsRead) {
  const TemporaryFolder base;
  const DataFolders folders(base.Path());
  const std::string sample = (base / "a.wav").string(), image = (base / "i.png").string(),
                    film = (base / "f.mp4").string();
  for (const auto& path : {sample, image, film}) ASSERT_TRUE(WriteFile(path, "x"));
  const auto text = [&](const char* ending) {
    std::string bytes;
    ReadFile(sample + ending, 1000, bytes);
    return bytes;
  };
  const ImageSampleParameters defaults;
  EXPECT_EQ(RememberImage(sample, image, &defaults), "");
  // The path comes first, then one setting per line. Readers go by position, so the order must
  // stay.
  EXPECT_EQ(text(".ilink"),
            image + "\n0\n1\n0\n3\n1\n16\n135\n192\n96\n44100\n0\n0\n1\n0\n4095\n20\n20000\n0\n1\n");
  EXPECT_EQ(RememberVideo(sample, {film, 0.25, 1}), "");
  EXPECT_EQ(text(".vlink"), film + "\n0.25\n1\n");

  // The seventh line is no number, so lowNote keeps its default 16, while the eighth still sets
  // highNote to 100. The lines after that may be absent.
  ASSERT_TRUE(WriteFile(sample + ".ilink", image + "\n0.5\n1\n0\n3\n1\nabc\n100\n"));
  const auto picture = FindImageOfSample(sample, folders);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->parameters.exposureEV, 0.5f);
  EXPECT_EQ(picture->parameters.lowNote, 16);
  EXPECT_EQ(picture->parameters.highNote, 100);
  ASSERT_TRUE(WriteFile(sample + ".vlink", film + "\n1.5\n-2\n"));
  const auto video = FindVideoOfSample(sample, folders);
  ASSERT_TRUE(video);
  // Both ends are held within 0 to 1, so 1.5 becomes 1 and -2 becomes 0.
  EXPECT_EQ(video->start, 1);
  EXPECT_EQ(video->end, 0);
}

TEST(MediaLinks, AreFoundByNameWhenThereIsNoText) {
  const TemporaryFolder base;
  const DataFolders folders(base.Path());
  ASSERT_TRUE(WriteFile(folders.importedSamples / "Videos/clip.MP4", "x"));
  ASSERT_TRUE(WriteFile(folders.importedSamples / "Images/sun.png", "x"));
  // The video_ in front and the number behind are ignored, which leaves clip, and the ending may
  // be in capitals.
  EXPECT_TRUE(FindVideoOfSample("/s/video_clip_2.wav", folders));
  EXPECT_TRUE(FindImageOfSample("/s/image_sun.wav", folders));
  // Without image_ in front the name proves nothing, although sun.png exists.
  EXPECT_FALSE(FindImageOfSample("/s/sun_2.wav", folders));
  EXPECT_FALSE(FindVideoOfSample("/s/other.wav", folders));
  EXPECT_TRUE(FindVideoOfSample("/not/there.mov", folders));  // it is one itself
}

TEST_F(Samples, OfTwoFilmsWithOneNameKeepBoth) {
  std::string kept[2];
  for (int i = 0; i < 2; ++i) {
    const std::string film = (mFolder / std::to_string(i) / "clip.mp4").string();
    // The films are one and two bytes long, so the size tells which one a kept copy came from.
    ASSERT_TRUE(WriteFile(film, std::string(i + 1, 'x')));
    // The end, 0.4, lies before the start, 0.6, and is therefore moved to 1.
    ASSERT_TRUE(velmora->Samples().AttachVideoToSample(i, film, 0.6, 0.4, true, false));
    kept[i] = Source(i).videoPath;
    EXPECT_EQ(fs::file_size(kept[i]), i + 1u);
    EXPECT_EQ(Source(i).videoEnd, 1);
  }
  EXPECT_NE(kept[0], kept[1]);
  EXPECT_TRUE(velmora->Samples().AttachVideoToSample(2, kept[1], 0, 1, true, false));
  EXPECT_EQ(Source(2).videoPath, kept[1]);  // it lies there already
  EXPECT_FALSE(velmora->Samples().AttachVideoToSample(3, "/no/film.mp4", 0, 1, true, false));
}

}  // namespace
