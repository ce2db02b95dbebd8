/*
 * Checks a store of pictures: which settings tell two pictures apart, which entry goes when it is
 * full, and that a file changed on disk is no longer found. One test takes a single store through
 * all of it, so each step depends on the entries and the order of use left by the steps before.
 */
#include "editor/films/seen_pictures.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>

#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

TEST(SeenPictures, AreThoseOfTheSameLookAndTheOldestGoes) {
  const TemporaryFolder folder;
  const std::string photo = folder / "photo.jpg";
  ASSERT_TRUE(WriteFile(photo, "one"));
  ImageSampleParameters settings;
  SeenPictures seen;
  seen.Keep({photo, settings, kUpright}, {.width = 4, .height = 3});
  settings.durationSeconds = 8;  // can't be seen
  ASSERT_TRUE(seen.Find({photo, settings, kUpright}));
  EXPECT_EQ(seen.Find({photo, settings, kUpright})->width, 4);
  EXPECT_FALSE(seen.Find({photo, settings, 5}));
  settings.contrast = 2;
  EXPECT_FALSE(seen.Find({photo, settings, kUpright}));
  settings.contrast = 1;
  // With the photo these make 64 entries, and none has to go yet.
  for (int i = 0; i < 63; ++i) seen.Keep({std::to_string(i), settings, kUpright}, {});
  EXPECT_TRUE(seen.Find({photo, settings, kUpright})) << "now the last one that was looked at";
  // The 65th entry pushes one out. The photo came first but was just looked up, so "0" has waited
  // longest.
  seen.Keep({"63", settings, kUpright}, {});
  EXPECT_FALSE(seen.Find({"0", settings, kUpright}));
  EXPECT_TRUE(seen.Find({photo, settings, kUpright}));
  // A whole hour ahead, so that the time differs however coarsely the file system counts.
  std::filesystem::last_write_time(photo,
                                   std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  EXPECT_FALSE(seen.Find({photo, settings, kUpright})) << "somebody painted on it";
}

}  // namespace
}  // namespace editor
