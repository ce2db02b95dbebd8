/*
 * Drives a FilmFollower as a viewer would: Show chooses a film, a part of it and a place, LookAt
 * moves the place, and Now gives the view reached so far. The follower reports changes through its
 * callback, which the fixture turns into a semaphore; Comes looks at Now again after each signal.
 * Pictures are known by the number drawn in them, so tests wait for content and not for a fixed
 * time.
 */
#include "instrument/media/film_follower.h"

#include <gtest/gtest.h>

#include <cmath>
#include <semaphore>

#include "instrument/media/film_files.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace {

using namespace std::chrono_literals;

class FilmFollowing : public testing::Test {
 protected:
  static FilmFollower::Film Without(const std::filesystem::path& path) {
    return {.path = path, .longestSide = 320, .previews = false};
  }
  // Waits for what has to come, however busy the machine is.
  template <class Condition>
  bool Comes(const Condition& condition) {
    // Looks before it waits, so a view that is already there needs no signal. Signals left over
    // from earlier steps only cost another look.
    while (!condition(mFollower.Now())) {
      if (!mChanged.try_acquire_for(30s)) return false;
    }
    return true;
  }
  bool Shows(int picture) {
    return Comes([&](const auto& view) { return view.picture && NumberIn(*view.picture) == picture; });
  }

  // Stands before mFollower and so is destroyed after it: the callback needs it as long as the
  // follower lives.
  std::counting_semaphore<> mChanged{0};
  FilmFollower mFollower{0ms, [this] { mChanged.release(); }};
};

TEST_F(FilmFollowing, ShowsTheNewestPlaceOfTheWantedPart) {
  const TestFilm& film = kLongGroups;  // 30 seconds
  mFollower.Show(Without(FilmPath(film)), 0.5);
  ASSERT_TRUE(Shows(375));
  EXPECT_NEAR(mFollower.Now().seconds, 30, 0.05);
  // The last place is 0.2 + 100 * 0.004 = 0.6, picture 450 of 750. Places between may be passed
  // over, this one may not.
  for (int i = 0; i <= 100; ++i) mFollower.LookAt(0.2 + i * 0.004);
  ASSERT_TRUE(Shows(450));
  EXPECT_DOUBLE_EQ(mFollower.Now().place, 0.6);

  auto part = Without(FilmPath(film));
  part.start = 0.5;
  part.end = 0.7;
  mFollower.Show(part, 0.5);
  EXPECT_TRUE(mFollower.Now().picture) << "the film stays open, and its picture until the next one is there";
  // Places count within the part: the middle of 0.5 to 0.7 is 0.6 of the film, again picture 450.
  // NAN then leads to its start, picture 375, and 7 to its end, picture 525.
  ASSERT_TRUE(Shows(450));
  mFollower.LookAt(NAN);
  ASSERT_TRUE(Shows(375));
  mFollower.LookAt(7);
  ASSERT_TRUE(Shows(525));
}

TEST_F(FilmFollowing, AnotherFilmTakesOverAtAnyMoment) {
  MakeFilms(kFilms);
  for (int i = 0; i < 40; ++i) {
    const auto& film = kFilms[i % std::size(kFilms)];
    mFollower.Show({.path = FilmPath(film), .previews = i % 2 == 0}, 0.1 * (i % 10));
    if (i % 3 == 0) mFollower.LookAt(0.9);
    if (i % 4 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(i));
  }
  mFollower.Show(Without(FilmPath(kLongGroups)), 0.2);
  EXPECT_TRUE(Shows(150));
  mFollower.Show({}, 0);
  EXPECT_FALSE(mFollower.Now().picture);
}

TEST_F(FilmFollowing, AFilmThatCannotBeOpenedIsTriedAgain) {
  const TemporaryFolder folder;
  const auto path = folder / "film.mp4";
  ASSERT_TRUE(WriteFile(path, "a letter"));
  mFollower.Show(Without(path), 0.5);
  ASSERT_TRUE(Comes([](const auto& view) { return !view.error.empty(); }));
  std::filesystem::copy_file(FilmPath(kLongGroups), path, std::filesystem::copy_options::overwrite_existing);
  mFollower.Show(Without(path), 0.5);
  // Asking for the same path again has to clear the old error at once, before the film is open.
  EXPECT_TRUE(mFollower.Now().error.empty());
  EXPECT_TRUE(Shows(375));
}

// Whoever walks through a list of films shouldn't open each of them.
TEST(FilmFollower, OpensOnlyTheLastOfFilmsThatFollowQuickly) {
  std::counting_semaphore<> changed{0};
  FilmFollower follower(150ms, [&] { changed.release(); });
  follower.Show({.path = "/nowhere/film.mp4"}, 0);
  // Comes well within the 150 ms the follower waits before it opens anything.
  follower.Show({.path = FilmPath(kLongGroups), .previews = false}, 0);
  ASSERT_TRUE(changed.try_acquire_for(30s));
  EXPECT_EQ(follower.Now().error, "") << "the first one was never looked for";
}

}  // namespace
