/*
 * Checks which paths are taken for films and which for pictures. Names with a known ending are
 * judged without a file being there; files are made only where their content decides.
 */
#include "instrument/media/supported_files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "instrument/media/film_files.h"
#include "support/files.h"
#include "support/temporary_folder.h"
#include "support/wav_writer.h"

namespace {

TEST(SupportedFiles, AreKnownByTheirNames) {
  // Capitals don't matter, and of several endings the last one counts.
  for (const char* name : {"/a/Clip.MP4", "b.3g2", "x.y.webm"}) {
    EXPECT_TRUE(VelmoraVideoMedia::SupportsPath(name)) << name;
    EXPECT_FALSE(SupportsPicturePath(name)) << name;
  }
  for (const char* name : {"sun.PNG", "/no/such/file.svg", "a.jfif"}) {
    EXPECT_TRUE(SupportsPicturePath(name)) << name;
    EXPECT_FALSE(VelmoraVideoMedia::SupportsPath(name)) << name;
  }
  // A name without a dot has no ending, and that of a folder isn't the file's.
  for (const char* name : {"", "mp4", "/films.mp4/readme", "song.wav"}) {
    EXPECT_FALSE(VelmoraVideoMedia::SupportsPath(name)) << name;
    EXPECT_FALSE(SupportsPicturePath(name)) << name;
  }
}

TEST(SupportedFiles, WithOtherNamesMayBePhotos) {
  const TemporaryFolder folder;
  // JPEG files begin with FF D8 FF, so the two bytes in the other file aren't enough.
  ASSERT_TRUE(WriteFile(folder / "photo", "\xFF\xD8\xFF\xE0"));
  ASSERT_TRUE(WriteFile(folder / "text", "\xFF\xD8"));
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);  // would block whoever reads it
  EXPECT_TRUE(SupportsPicturePath(folder / "photo"));
  EXPECT_FALSE(SupportsPicturePath(folder / "text"));
  EXPECT_FALSE(SupportsPicturePath(folder / "pipe"));
}

TEST(SupportedFiles, ASoundInAFilmsClothesIsASound) {
  const TemporaryFolder folder;
  const float samples[] = {0, 0.5f, 0};
  ASSERT_TRUE(WriteWav(folder / "song.mp4", WavFormat::Pcm16, 1, 48000, samples, 3));
  // The ending alone satisfies SupportsPath, while IsFilm tells the WAV data from a film.
  EXPECT_TRUE(VelmoraVideoMedia::SupportsPath(folder / "song.mp4"));
  EXPECT_FALSE(VelmoraVideoMedia::IsFilm(folder / "song.mp4"));
  EXPECT_TRUE(VelmoraVideoMedia::IsFilm(FilmPath(kLongGroups)));
}

}  // namespace
