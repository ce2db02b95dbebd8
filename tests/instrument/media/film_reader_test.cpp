#include "instrument/media/films/film_reader.h"

#include <gtest/gtest.h>

#include "instrument/media/film_files.h"
#include "support/random.h"
#include "support/temporary_folder.h"

namespace {

using VelmoraVideoMedia::Frame;

class FilmReading : public testing::Test {
 protected:
  std::unique_ptr<FilmReader> Open(const std::filesystem::path& path, int maxDimension, bool prefetch) {
    std::string error;
    auto reader = FilmReader::Open(path, error, maxDimension, prefetch, mCache);
    EXPECT_TRUE(reader) << path << ": " << error;
    return reader;
  }

  TemporaryFolder mFolder;
  PreviewCache mCache{mFolder / "cache"};
};

// Which is no more than a picture away.
void ExpectPictureAt(FilmReader& reader, const TestFilm& film, double seconds) {
  Frame frame;
  std::string error;
  ASSERT_TRUE(reader.ReadFrame(seconds, frame, error)) << error;
  ASSERT_NEAR(NumberIn(frame), film.PictureAt(seconds), 1) << film.name << " at " << seconds;
}

TEST_F(FilmReading, GivesThePictureOfEachMomentUprightAndInItsColours) {
  MakeFilms(kFilms);
  for (const TestFilm& film : kFilms) {
    SCOPED_TRACE(film.name);
    for (const bool prefetch : {false, true}) {
      const auto reader = Open(FilmPath(film), 640, prefetch);
      ASSERT_TRUE(reader);
      const VelmoraVideoMedia::Info& info = reader->GetInfo();
      EXPECT_EQ(info.width, 640);
      EXPECT_EQ(info.height, 64);
      EXPECT_NEAR(info.videoDuration, film.Length(), 1.5 / film.rate);
      Random random(1);
      for (int i = 0; i < (prefetch ? 300 : 40); ++i)
        ExpectPictureAt(*reader, film, random.Uniform(0, film.Length()));
      const double middle = film.Length() / 2;
      for (int i = 0; i < 40; ++i) ExpectPictureAt(*reader, film, middle + i / film.rate);
      for (int i = 0; i < 40; ++i) ExpectPictureAt(*reader, film, middle - i / film.rate);
    }
  }
}

}  // namespace
