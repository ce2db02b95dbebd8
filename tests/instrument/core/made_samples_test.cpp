/*
 * Checks how sounds made from pictures and slices cut from films are kept as sample files,
 * together with a link back to the picture or film. Each test writes into data folders inside a
 * temporary folder, then loads the sample and follows its link as the instrument would later.
 * Names are numbered when taken and cut when too long, and a sample must be whole or absent, even
 * if the program is killed or the disk fills up.
 */
#include "instrument/core/state/made_samples.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <csignal>
#include <random>
#include <thread>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/media_links.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/full_disk.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

class MadeSamples : public testing::Test {
 protected:
  PictureWorker::Sound PictureSound(float level) {
    PictureWorker::Sound sound;
    sound.samples.assign(1000, level);
    // Contrast and turn are given values of their own so that a test can recognize them when they
    // come back through the link.
    sound.settings.contrast = 2;
    sound.picture = mFolder / "photo.png";
    sound.turn = 5;
    EXPECT_TRUE(WriteFile(sound.picture, "a picture"));
    return sound;
  }
  std::string Name(const MadeSample& made) {
    EXPECT_EQ(made.error, "");
    return fs::path(made.path).filename().string();
  }
  static float Peak(const std::string& path) {
    // Looks at the left channel only, which matters for the stereo slice below.
    const auto sample = LoadSampleBuffer(path, KeepChannels::FirstTwo);
    float peak = 0;
    for (const float x : sample->left) peak = std::max(peak, std::fabs(x));
    return peak;
  }

  TemporaryFolder mFolder;
  DataFolders mFolders{mFolder / "data"};
};

TEST_F(MadeSamples, ThePictureOfASoundOpensAsItWasLeft) {
  const MadeSample first = KeepPictureSound(PictureSound(0.25f), mFolders);
  EXPECT_EQ(Name(first), "image_photo.wav");
  EXPECT_EQ(Name(KeepPictureSound(PictureSound(0.5f), mFolders)), "image_photo_1.wav");
  EXPECT_NEAR(Peak(first.path), 0.25, 1e-3) << "the older one is as it was";
  const fs::directory_iterator pictures(mFolders.importedSamples / "Images");
  EXPECT_EQ(std::distance(begin(pictures), end(pictures)), 1) << "one picture is enough for both";
  // With the original gone, the link has to lead to the copy kept in the data folder.
  fs::remove(mFolder / "photo.png");
  const auto link = FindImageOfSample(first.path, mFolders);
  ASSERT_TRUE(link);
  EXPECT_EQ(link->parameters.contrast, 2);
  EXPECT_EQ(link->turn, 5);
  std::string bytes;
  EXPECT_TRUE(ReadFile(link->path, 100, bytes));
  EXPECT_EQ(bytes, "a picture");
}

// As long as a file system takes, in letters of two bytes.
TEST_F(MadeSamples, LongNamesAreCutAndNeverRefused) {
  std::string name;
  while (name.size() < 250) name += "ж";
  const std::shared_ptr<const SampleBuffer> sound = MakeSampleBuffer({0.1f, 0.2f}, {}, 48000);
  // The second round meets the names of the first, so the number must fit in as well, and each
  // slice must still find its own film.
  for (int i = 0; i < 2; ++i) {
    const fs::path film = PathForCroppedFilm("/films/" + name + ".mp4", mFolders);
    ASSERT_TRUE(WriteFile(film, "film " + std::to_string(i)));
    const MadeSample slice = KeepSlice({"/films/" + name + ".mp4", sound, 0, 2}, film, mFolders);
    EXPECT_TRUE(Name(slice).starts_with("sliced_жж"));
    EXPECT_EQ(FindVideoOfSample(slice.path, mFolders).value_or(VideoLink()).path, film.string());
  }
  PictureWorker::Sound picture = PictureSound(0.5f);
  picture.picture = mFolder / (name + ".png");
  ASSERT_TRUE(WriteFile(picture.picture, "a picture"));
  EXPECT_TRUE(Name(KeepPictureSound(picture, mFolders)).starts_with("image_жж"));
}

TEST_F(MadeSamples, ASliceIsAsLoudAsCanBeAndKnowsItsFilm) {
  const std::shared_ptr<const SampleBuffer> sound = MakeSampleBuffer({9, 0.1f, NAN}, {9, -0.5f, 0.2f}, 48000);
  const fs::path film = PathForCroppedFilm("/films/take.mov", mFolders);
  EXPECT_EQ(film, mFolders.importedSamples / "Videos/cropped_take.mp4");
  ASSERT_TRUE(WriteFile(film, "a film"));
  // The name counts as taken once the film has been written, so the next one gets a number.
  EXPECT_EQ(PathForCroppedFilm(film, mFolders).filename(), "cropped_take_1.mp4");
  const MadeSample first = KeepSlice({"/films/take.mov", sound, 1, 2}, film, mFolders);
  EXPECT_EQ(Name(first), "sliced_take.wav");
  // The 9 before the slice must not count. Its loudest value is -0.5 on the right, which is raised
  // to 0.98, a gain of 1.96; the left channel, the one measured here, goes from 0.1 to 0.196.
  EXPECT_NEAR(Peak(first.path), 0.196, 1e-3);
  const auto link = FindVideoOfSample(first.path, mFolders);
  ASSERT_TRUE(link);
  EXPECT_EQ(link->path, film.string());

  // Of a sample whose file is gone, the link is still there.
  fs::remove(first.path);
  const MadeSample next = KeepSlice({"/sounds/sliced_take.wav", sound, 1, 2}, "", mFolders);
  // The name is still taken by the link that was left behind, or the new sample would inherit the
  // film of the old one. The prefix is not doubled either.
  EXPECT_EQ(Name(next), "sliced_take_1.wav");
}

TEST_F(MadeSamples, AFilmThatWasCutForASampleGoesWithTheLastOne) {
  const std::shared_ptr<const SampleBuffer> sound = MakeSampleBuffer({0.1f, 0.2f}, {}, 48000);
  // The second film lies in the same folder but was not named by PathForCroppedFilm, so its place
  // alone must not make it one to remove.
  const fs::path film = PathForCroppedFilm("take.mov", mFolders), own = film.parent_path() / "own.mp4";
  for (const fs::path& path : {film, own}) ASSERT_TRUE(WriteFile(path, "a film"));
  const auto make = [&](const fs::path& its) {
    return KeepSlice({"/films/take.mov", sound, 0, 2}, its, mFolders).path;
  };
  const std::string a = make(film), b = make(film), c = make(own);
  EXPECT_TRUE(FilmsCroppedFor({a, c}, mFolders).empty())
      << "another one needs it, and nobody else's film goes";
  // Now both samples that use the cropped film are in the list, so it is named, once; the other
  // film stays out although its only sample goes too.
  EXPECT_EQ(FilmsCroppedFor({a, b, c}, mFolders), std::vector{film.string()});
}

// At any moment: what lies in the menus plays whole, and has its picture.
TEST_F(MadeSamples, AKilledProgramLeavesOnlyWholeSamples) {
  PictureWorker::Sound sound = PictureSound(0.5f);
  sound.samples.assign(100000, 0.5f);
  const auto start = std::chrono::steady_clock::now();
  KeepPictureSound(sound, mFolders);
  const auto one = std::chrono::steady_clock::now() - start;  // takes so long on this machine
  std::minstd_rand random(1);
  for (int time = 0; time < 30; ++time) {
    const pid_t child = fork();
    if (child == 0) {
      // The child never leaves this loop, so it cannot run on into the rest of the test.
      for (;;) KeepPictureSound(sound, mFolders);
    }
    // Waits between 0 and 2.49 times as long as one sample takes, so that the kill falls into
    // different stages of the work, also of a second or third sample.
    std::this_thread::sleep_for(one * (random() % 250) / 100);
    // This signal cannot be caught, so the child has no chance to tidy up.
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
  }
  int samples = 0;
  for (const auto& file : fs::directory_iterator(mFolders.userSamples)) {
    const std::string path = file.path().string();
    // Hidden files and other endings are passed over: what a kill leaves unfinished may lie there,
    // but not under the name of a sample.
    if (!path.ends_with(".wav") || file.path().filename().string().starts_with(".")) continue;
    ++samples;
    const auto whole = LoadSampleBuffer(path, KeepChannels::FirstTwo);
    ASSERT_TRUE(whole) << path;
    EXPECT_EQ(whole->frameCount, 100000) << path;
    const auto link = FindImageOfSample(path, mFolders);
    std::string bytes;
    EXPECT_TRUE(link && ReadFile(link->path, 100, bytes) && bytes == "a picture") << path;
  }
  // Without a single sample the loop above would have checked nothing.
  EXPECT_GT(samples, 0);
}

TEST_F(MadeSamples, AFullDiskLeavesNothingHalf) {
  const std::shared_ptr<const SampleBuffer> sound =
      MakeSampleBuffer(std::vector<float>(100000, 0.5f), {}, 48000);
  // Limits what can be written for the rest of the test, so that storing the 100000 frames fails
  // on the way.
  const FullDisk full(5000);
  const MadeSample made = KeepSlice({"/sounds/kick.wav", sound, 0, 100000}, "/films/kick.mp4", mFolders);
  EXPECT_EQ(made.path, "");
  EXPECT_NE(made.error, "");
  // Not even a hidden or partly written file may stay behind.
  EXPECT_TRUE(fs::is_empty(mFolders.userSamples));
}

}  // namespace
