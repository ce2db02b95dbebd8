/*
 * Runs whole copies of short test films and reads the results back. A Plan tells which film is
 * copied where, how many samples of sound there are, which place of the film each moment shows and
 * what it sounds like. The copy works on from its construction; WaitFor polls until it has ended,
 * and only then are its error and its file looked at. The target lies in a folder of its own, so
 * counting the files there shows whether anything was left behind.
 */
#include "instrument/media/film_copy.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <cmath>
#include <memory>
#include <thread>

#include "instrument/media/film_files.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/full_disk.h"
#include "support/steady_clock.h"
#include "support/temporary_folder.h"

namespace {

using namespace VelmoraVideoMedia;

constexpr int kRate = 48000;

class FilmCopying : public testing::Test {
 protected:
  // Clicks at each full second.
  FilmCopy::Plan Plan(const TestFilm& film, double seconds, std::function<double(double)> placeAt) {
    return {.film = FilmPath(film),
            .target = mTarget,
            .sampleRate = kRate,
            .channels = 1,
            .frames = std::llround(seconds * kRate),
            .placeAt = std::move(placeAt),
            .sound = [](int64_t first, int count, float* samples) {
              // Counted from the start of the whole sound, not of this piece, so the clicks stay
              // in place however the copy divides its requests.
              for (int i = 0; i < count; ++i) samples[i] = (first + i) % kRate < 200 ? 0.9f : 0.0f;
              return true;
            }};
  }
  static void WaitFor(const FilmCopy& copy) {
    while (!copy.HasEnded()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }

  TemporaryFolder mFolder;
  std::filesystem::path mTarget = mFolder / "copy.mp4";
  std::string mError;
};

// Forwards at double speed, then backwards, then at rest.
TEST_F(FilmCopying, ShowsThePictureOfEachMomentAndHasAllOfTheSound) {
  // Places are fractions of the 30-second film: 4/30 at first, 6/30 after one second, then back to
  // 5/30 at two seconds, where max holds it.
  const auto placeAt = [](double seconds) {
    return (seconds < 1 ? 4 + 2 * seconds : std::max(7 - seconds, 5.0)) / 30;
  };
  {
    FilmCopy copy(Plan(kLongGroups, 3.01, placeAt));
    WaitFor(copy);
    EXPECT_EQ(copy.Error(), "");
    EXPECT_EQ(copy.Progress(), 1);
    EXPECT_FALSE(copy.Cancel()) << "too late";
  }
  const auto reader = CreateReader(mTarget, mError, 0, false);
  ASSERT_TRUE(reader) << mError;
  EXPECT_EQ(reader->GetInfo().frameRate, 25);
  // 3.01 seconds at 25 pictures a second are 75.25 pictures; the one that has begun counts whole,
  // which makes 76.
  EXPECT_NEAR(reader->GetInfo().videoDuration, 76 / 25., 1e-6);
  Frame frame;
  for (int i = 0; i < 76; ++i) {
    ASSERT_TRUE(reader->ReadFrame(i / 25., frame, mError)) << mError;
    EXPECT_NEAR(NumberIn(frame), placeAt(i / 25.) * 750, 1) << i;
  }
  DecodedAudio sound;
  ASSERT_TRUE(DecodeAudio(mTarget, sound, &mError)) << mError;
  EXPECT_EQ(sound.channels, 1);
  EXPECT_NEAR(sound.frames, 3.01 * kRate, 1024);
  // Sample 100 lies in the middle of a click. The sound ends 480 samples after second 3, so the
  // fourth click is in it too.
  for (int second = 0; second < 4; ++second) EXPECT_GT(std::fabs(sound.samples[second * kRate + 100]), 0.5f);
}

TEST_F(FilmCopying, AMomentOfSoundIsOnePicture) {
  for (const TestFilm& film : {kLongGroups, kFilms[5]}) {
    FilmCopy copy(Plan(film, 1. / kRate, [](double) { return 0.5; }));
    WaitFor(copy);
    ASSERT_EQ(copy.Error(), "");
    const auto reader = CreateReader(mTarget, mError, 0, false);
    ASSERT_TRUE(reader) << mError;
    // The single picture lasts as long as one of the film, but no less than 1/60 second: 1/25 for
    // the first film, 1/60 for the one with 120 pictures a second.
    EXPECT_NEAR(reader->GetInfo().videoDuration, 1 / std::min(film.rate, 60.0), 1e-4);
  }
}

TEST_F(FilmCopying, TroubleIsToldAndTheOlderFilmStays) {
  ASSERT_TRUE(WriteFile(mTarget, "the older film"));
  const auto tryIt = [&](const FilmCopy::Plan& plan) {
    FilmCopy copy(plan);
    WaitFor(copy);
    EXPECT_NE(copy.Error(), "");
    std::string bytes;
    EXPECT_TRUE(ReadFile(mTarget, 1 << 20, bytes));
    EXPECT_TRUE(bytes == "the older film");
    EXPECT_EQ(mFolder.Count(), 1);
  };
  const auto plan = Plan(kLongGroups, 2, [](double seconds) { return seconds / 30; });
  auto lost = plan;
  lost.film = mFolder / "lost.mp4";
  tryIt(lost);
  auto silent = plan;
  // Fails only from the second second on, when the copy is already under way.
  silent.sound = [](int64_t first, int, float*) { return first < kRate; };
  tryIt(silent);
  // Stays in force to the end of the test, so this case comes last.
  const FullDisk full(3000);
  tryIt(plan);
}

TEST_F(FilmCopying, NobodyAwaitsItWhileTheSoundNeedsACore) {
  const auto cores = [] {
    cpu_set_t set;
    return sched_getaffinity(0, sizeof set, &set) == 0 ? CPU_COUNT(&set) : 0;
  };
  const auto used = std::make_shared<int>(0);
  for (const bool isAwaited : {true, false}) {
    auto plan = Plan(kLongGroups, 0.1, [](double) { return 0.5; });
    plan.isAwaited = isAwaited;
    plan.sound = [used, cores](int64_t, int, float*) {
      *used = cores();
      return true;
    };
    FilmCopy copy(plan);
    WaitFor(copy);
    EXPECT_EQ(copy.Error(), "");
    // With 8 cores the sound of a copy nobody awaits may use 8 - 4 = 4, with 5 it is 5 - 2 = 3,
    // and a single core stays.
    EXPECT_EQ(*used, isAwaited ? cores() : cores() - cores() / 2);
  }
}

// Also while it looks for a picture far away.
TEST_F(FilmCopying, CancellingLeavesNothing) {
  for (int i = 0; i < 10; ++i) {
    // Neighbouring pictures lie 7.7 / 25 = 0.308 of the film apart, more than nine seconds.
    FilmCopy copy(Plan(kLongGroups, 600, [](double seconds) { return std::fmod(seconds * 7.7, 1.0); }));
    std::this_thread::sleep_for(std::chrono::milliseconds(i * 10));
    const double start = SteadySeconds();
    EXPECT_TRUE(copy.Cancel());
    EXPECT_LT(SteadySeconds() - start, 120) << "usually a few milliseconds";
    // Counted while the copy object still exists: Cancel itself has to clear everything away
    // before it returns.
    EXPECT_EQ(mFolder.Count(), 0);
  }
}

}  // namespace
