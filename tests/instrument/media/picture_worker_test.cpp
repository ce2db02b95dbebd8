/*
 * Drives a PictureWorker from the test's thread and checks what Now() shows while the results come
 * in. The worker's callback releases a semaphore, and Comes sleeps on it between looks, so tests
 * wait for a state and not for a number of calls. Checks without a wait are about what a call must
 * have done by the time it returns. The tests begin with a picture of 80 by 40 pixels in a
 * temporary folder.
 */
#include "instrument/media/picture_worker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <semaphore>
#include <thread>

#include "instrument/media/picture_files.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace {

using namespace std::chrono_literals;

class PictureWorking : public testing::Test {
 protected:
  void SetUp() override { WritePng(mPath, FourFields(80, 40)); }
  template <class Condition>
  bool Comes(const Condition& condition) {
    // The state is looked at before waiting, so one that is already there needs no notice. Notices
    // left over from earlier only cause another look. The 30 seconds are for each wait, not for
    // all of them together.
    while (!condition(mWorker.Now())) {
      if (!mChanged.try_acquire_for(30s)) return false;
    }
    return true;
  }

  TemporaryFolder mFolder;
  std::filesystem::path mPath = mFolder / "fields.png";
  // Declared before the worker and so destroyed after it, because the callback can still release
  // it until the worker is gone.
  std::counting_semaphore<> mChanged{0};
  PictureWorker mWorker{[this] { mChanged.release(); }};
};

TEST_F(PictureWorking, TheNewestSettingsAreSeenAndHeard) {
  ImageSampleParameters settings;
  settings.gridWidth = 1024;
  settings.gridHeight = 512;
  mWorker.Open(mPath, settings);
  int seen = 0;
  // At least 40 changes, and more only while nothing has been seen. The contrast goes from 1 to
  // 1.39 and begins again.
  for (int i = 0; i < 40 || (seen == 0 && i < 10000);
       ++i) {  // a hand that moves faster than spectra are made
    settings.contrast = 1 + 0.01f * static_cast<float>(i % 40);
    mWorker.Change(settings);
    while (mChanged.try_acquire_for(1ms)) ++seen;
  }
  // Spectra of earlier contrasts may show up first; only one made with the last settings ends the
  // wait.
  ASSERT_TRUE(Comes([&](const auto& view) { return view.spectrum && view.spectrum->settings == settings; }));
  EXPECT_GT(seen, 0) << "something is seen on the way";
  EXPECT_EQ(mWorker.Now().spectrum->pixels.size(), 1024u * 512);

  mWorker.MakeSound();
  ASSERT_TRUE(Comes([](const auto& view) { return view.sound != nullptr; }));
  EXPECT_EQ(mWorker.Now().sound->samples.size(), 44100u);
  EXPECT_TRUE(mWorker.Now().sound->settings == settings);

  // What is asked for and then changed isn't heard any more.
  settings.durationSeconds = 16;
  mWorker.Change(settings);
  // There is no wait here: Change itself has to drop the sound that no longer fits.
  EXPECT_FALSE(mWorker.Now().sound);
  mWorker.MakeSound();
  settings.durationSeconds = 0.5f;
  mWorker.Change(settings);
  EXPECT_FALSE(mWorker.Now().isMakingSound);
  mWorker.MakeSound();
  ASSERT_TRUE(Comes([](const auto& view) { return view.sound != nullptr; }));
  // Half a second at 44100 samples a second. The 16 seconds asked for before would have given
  // 705600, so the size tells which request was answered.
  EXPECT_EQ(mWorker.Now().sound->samples.size(), 22050u);
}

TEST_F(PictureWorking, ATurnIsKeptWithTheSoundAndGivenBack) {
  mWorker.Open(mPath, {});
  mWorker.Transform(ImageSampleTransform::RotateLeft);
  mWorker.Transform(ImageSampleTransform::MirrorVertical);
  mWorker.MakeSound();
  ASSERT_TRUE(Comes([](const auto& view) { return view.sound != nullptr; }));
  const PictureWorker::View before = mWorker.Now();
  // The turn to the left swaps 80 by 40, and the mirroring leaves the size alone.
  EXPECT_EQ(before.width, 40);
  EXPECT_NE(before.turn, kUpright);
  EXPECT_EQ(before.sound->turn, before.turn);

  // Opening with the combined turn must lead to the same samples and pixels as the two steps did.
  mWorker.Open(mPath, {}, before.turn);
  mWorker.MakeSound();
  ASSERT_TRUE(Comes([](const auto& view) { return view.sound != nullptr; }));
  EXPECT_EQ(mWorker.Now().turn, before.turn);
  EXPECT_TRUE(mWorker.Now().sound->samples == before.sound->samples);
  EXPECT_TRUE(mWorker.Now().spectrum->pixels == before.spectrum->pixels);
}

TEST_F(PictureWorking, ASoundComesWheneverItIsAskedFor) {
  ImageSampleParameters settings;
  settings.durationSeconds = 0.1f;
  for (int i = 0; i < 150; ++i) {
    mWorker.Open(mPath, settings);
    // The pause grows from 0 to 2980 microseconds, so that the request falls into different stages
    // of the work.
    std::this_thread::sleep_for(20us * i);  // until the picture is loaded, and its spectrum there
    mWorker.MakeSound();
    ASSERT_TRUE(mWorker.Now().isMakingSound || mWorker.Now().sound) << "after " << 20 * i << " microseconds";
    ASSERT_TRUE(Comes([](const auto& view) { return view.sound != nullptr; }));
  }
}

TEST_F(PictureWorking, TroubleIsToldAndAnotherPictureOpens) {
  ASSERT_TRUE(WriteFile(mFolder / "text.png", "a letter"));
  mWorker.Open(mFolder / "text.png", {});
  mWorker.MakeSound();
  ASSERT_TRUE(Comes([](const auto& view) { return !view.error.empty(); }));
  EXPECT_FALSE(mWorker.Now().isMakingSound);
  for (int i = 0; i < 20; ++i) {
    // Even rounds open the text and odd ones the picture, and sounds are asked for with both: in
    // round 0 and in round 3, for example.
    mWorker.Open(i % 2 ? mPath : mFolder / "text.png", {});
    if (i % 3 == 0) mWorker.MakeSound();
  }
  mWorker.Open(mPath, {});
  EXPECT_TRUE(Comes([](const auto& view) { return view.spectrum != nullptr; }));
  // Failures of the texts opened before must not show up with the last picture.
  EXPECT_EQ(mWorker.Now().error, "");
}

}  // namespace
