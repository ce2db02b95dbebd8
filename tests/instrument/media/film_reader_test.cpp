/*
 * Reads the test films through FilmReader and compares the number drawn in each picture with the
 * one that belongs to the moment. With prefetch a reader fills a PreviewCache in the background,
 * and later readers take pictures from there instead of decoding them. Tests of the cache
 * therefore need an order: one reader fills it, WaitForPrefetch lets it finish, and only then is
 * the next one measured or a file damaged. FilmGrid and SpanAround, which number and choose
 * pictures, are checked by arithmetic alone.
 */
#include "instrument/media/films/film_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <thread>

#include "instrument/media/film_files.h"
#include "support/decoding/decode_audio.h"
#include "support/random.h"
#include "support/temporary_folder.h"

namespace {

using VelmoraVideoMedia::Frame;

class FilmReading : public testing::Test {
 protected:
  std::unique_ptr<FilmReader> Open(const TestFilm& film, int maxDimension, bool prefetch) {
    auto reader = FilmReader::Open(FilmPath(film), mError, maxDimension, prefetch, mCache);
    EXPECT_TRUE(reader) << film.name << ": " << mError;
    return reader;
  }
  int Read(FilmReader& reader, double seconds) {
    Frame frame;
    EXPECT_TRUE(reader.ReadFrame(seconds, frame, mError)) << mError;
    return NumberIn(frame);
  }

  TemporaryFolder mFolder;
  // Built from mFolder, which therefore has to stand before it. Readers of one test share this
  // cache, but each test starts with an empty one.
  PreviewCache mCache{mFolder / "cache"};
  std::string mError;
};

TEST_F(FilmReading, GivesThePictureOfEachMomentUprightAndInItsColours) {
  MakeFilms(kFilms);
  for (const TestFilm& film : kFilms) {
    for (const bool prefetch : {false, true}) {
      SCOPED_TRACE(film.name);
      const auto reader = Open(film, 640, prefetch);
      ASSERT_TRUE(reader);
      const VelmoraVideoMedia::Info& info = reader->GetInfo();
      // Holds for all of the films, though two are stored differently: one lies on its side, and
      // one has only 320 columns of pixels twice as wide as high.
      EXPECT_EQ(info.width, 640);
      EXPECT_EQ(info.height, 64);
      EXPECT_NEAR(info.videoDuration, film.Length(), 1.5 / film.rate);
      // The neighbour is fine too.
      const auto check = [&](double seconds) {
        ASSERT_NEAR(Read(*reader, seconds), film.PictureAt(seconds), 1) << seconds;
      };
      // Jumps first, then single steps forwards from the middle, then backwards, where each
      // picture lies before the one just read.
      Random random(1);
      for (int i = 0; i < (prefetch ? 300 : 40); ++i) check(random.Uniform(0, film.Length()));
      const double middle = film.Length() / 2;
      for (int i = 0; i < 40; ++i) check(middle + i / film.rate);
      for (int i = 0; i < 40; ++i) check(middle - i / film.rate);
    }
  }
}

// A sample made from a film is its soundtrack. Its clicks belong to the pictures of full seconds.
TEST_F(FilmReading, ClicksMeetTheirPictures) {
  // Two with Opus, one with PCM at 192000 samples a second, one with AAC at 96000, and one whose
  // sound starts a second late.
  const TestFilm films[] = {kFilms[2], kFilms[3], kFilms[4], kFilms[8], kFilms[9]};
  MakeFilms(films);
  for (const TestFilm& film : films) {
    SCOPED_TRACE(film.name);
    const auto reader = Open(film, 0, false);
    DecodedAudio sound;
    ASSERT_TRUE(reader && DecodeAudio(FilmPath(film), sound, &mError)) << mError;
    int clicks = 0;
    for (int i = 0; i < sound.frames; ++i) {
      if (std::fabs(sound.samples[size_t(i) * sound.channels]) < 0.45f) continue;
      // The sound needn't begin with the film. A position in it, as a fraction of its length, is
      // turned into seconds of the film before a picture is asked for.
      const double seconds =
          reader->GetInfo().SourceSecondsForAudioNorm(static_cast<double>(i) / sound.frames);
      EXPECT_NEAR(Read(*reader, seconds), std::round(seconds) * film.rate, 1) << seconds;
      ++clicks;
      // Half a second on, this click is over and the next hasn't come, so each one is counted
      // once.
      i += static_cast<int>(sound.sampleRate / 2);
    }
    // The shortest of these films lasts four seconds and clicks at 0, 1, 2 and 3.
    EXPECT_GE(clicks, 4);
  }
}

TEST_F(FilmReading, WalkingBackDecodesAGroupOfPicturesOnce) {
  const TestFilm& film = kLongGroups;
  for (const bool prefetch : {true, false}) {
    const auto reader = Open(film, 320, prefetch);
    ASSERT_TRUE(reader);
    for (int i = film.pictures - 1; i >= 0; --i) ASSERT_EQ(Read(*reader, i / film.rate), i);
    // Starting at the key picture for each step back would take 250 * 251 / 2 = 31375 pictures for
    // one group of 250. The limit for the whole film is 1500.
    EXPECT_LE(reader->Decoded(), 2 * film.pictures);
  }
}

TEST_F(FilmReading, AFilmThatWasOpenedBeforeNeedsNoDecoder) {
  const TestFilm& film = kFilms[10];
  // The reader lives only to the end of this statement, so it is closed when the files are
  // counted.
  Open(film, 320, true)->WaitForPrefetch();
  const auto pictures = [&] {
    std::vector<std::filesystem::path> paths;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(mFolder / "cache")) {
      if (entry.is_regular_file()) paths.push_back(entry.path());
    }
    // A folder gives its entries in no fixed order. Sorted by name, picture 42 has index 42.
    std::sort(paths.begin(), paths.end());
    return paths;
  };
  ASSERT_EQ(pictures().size(), size_t(film.pictures));
  EXPECT_EQ(pictures()[42].filename(), "f0000000042.jpg");
  {
    const auto reader = Open(film, 320, true);
    for (int i = 0; i < film.pictures; ++i) ASSERT_EQ(Read(*reader, i / film.rate), i);
    reader->WaitForPrefetch();
    EXPECT_EQ(reader->Decoded(), 0);
  }
  // Cut, empty, changed in the middle, and the picture of another film.
  std::filesystem::resize_file(pictures()[10], 500);
  std::filesystem::resize_file(pictures()[20], 0);
  std::string bytes;
  ASSERT_TRUE(ReadFile(pictures()[30], 1 << 20, bytes));
  // One bit changes and the size stays, so only the content can give it away.
  bytes[bytes.size() / 2] ^= 1;
  ASSERT_TRUE(WriteFile(pictures()[30], bytes));
  // Another size gets previews of its own, so the damaged ones for 320 are still there afterwards.
  Open(film, 160, true)->WaitForPrefetch();
  const auto all = pictures();
  ASSERT_EQ(all.size(), size_t(2 * film.pictures));
  // Sorted paths stay together by folder, so 40 and 100 + 40 are the same picture in the two
  // sizes. One now lies in the other's place.
  std::filesystem::copy_file(all[film.pictures + 40], all[40],
                             std::filesystem::copy_options::overwrite_existing);
  for (const int width : {320, 160}) {
    const auto reader = Open(film, width, true);
    // Each damaged or misplaced preview still has to give the right number, so the reader must
    // notice it and fall back on the film.
    for (int i = 0; i < film.pictures; ++i) ASSERT_EQ(Read(*reader, i / film.rate), i);
  }
}

TEST_F(FilmReading, PreviewsNeverTakeMoreRoomThanTheirLimit) {
  constexpr int64_t kLimit = 1 << 20;
  PreviewCache cache(mFolder / "small", kLimit);
  const auto open = [&](const TestFilm& film) {
    return FilmReader::Open(FilmPath(film), mError, 320, true, cache);
  };
  const auto folders = [&] {
    std::map<std::filesystem::path, int64_t> bytes;
    std::error_code error;  // files come and go meanwhile
    for (std::filesystem::recursive_directory_iterator entry(mFolder / "small", error), end;
         !error && entry != end; entry.increment(error)) {
      std::error_code gone;
      const auto size = entry->is_regular_file(gone) ? entry->file_size(gone) : 0;
      if (!gone && size) bytes[entry->path().parent_path()] += static_cast<int64_t>(size);
    }
    return bytes;
  };
  open(kFilms[10])->WaitForPrefetch();
  // Previews of one film in one size share a folder, so folders can be counted as films here.
  ASSERT_EQ(folders().size(), 1);
  const std::filesystem::path older = folders().begin()->first;

  const auto reader = open(kLongGroups);
  ASSERT_TRUE(reader);
  for (int i = 0; i < kLongGroups.pictures; ++i) {
    ASSERT_EQ(Read(*reader, i / kLongGroups.rate), i);
    // Measuring walks through the whole cache, so it happens at 15 of the 750 pictures. The limit
    // has to hold while previews arrive, not only at the end.
    if (i % 50) continue;
    int64_t total = 0;
    for (const auto& folder : folders()) total += folder.second;
    ASSERT_LE(total, kLimit);
  }
  reader->WaitForPrefetch();
  const auto left = folders();
  ASSERT_EQ(left.size(), 1) << "the film that isn't open makes room";
  EXPECT_NE(left.begin()->first, older);
  EXPECT_GT(left.begin()->second, kLimit / 8) << "small files take whole blocks, so not all of it";
  EXPECT_LE(left.begin()->second, kLimit);
}

TEST_F(FilmReading, AReaderCanBeClosedAtAnyMoment) {
  const TestFilm& film = kLongGroups;
  for (int i = 0; i < 30; ++i) {
    const auto reader = Open(film, 320, true);
    ASSERT_TRUE(reader);
    // The remainder of i chooses what comes before closing: nothing, a read, or an order for a
    // range whose ends are given backwards. The pauses grow from 0 to 29 * 29 * 20 = 16820
    // microseconds, so closing meets the background work at different stages.
    if (i % 3 == 1) Read(*reader, i / 2.);
    if (i % 3 == 2) reader->PrewarmRange(0.9, 0.1);
    std::this_thread::sleep_for(std::chrono::microseconds(i * i * 20));
  }
}

TEST_F(FilmReading, SeveralThreadsMayAskOneReader) {
  const TestFilm& film = kFilms[10];
  const auto reader = Open(film, 320, true);
  ASSERT_TRUE(reader);
  std::vector<std::thread> threads;
  std::atomic<int> wrong{0};
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&, t] {
      Random random(t);
      // Each thread has its own frame and error text, as ReadFrame writes to both. Only the reader
      // is shared.
      Frame frame;
      std::string error;
      for (int i = 0; i < 100; ++i) {
        const int picture = random.Below(film.pictures);
        wrong += !reader->ReadFrame(picture / film.rate, frame, error) || NumberIn(frame) != picture;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

TEST(FilmGrid, NumbersMomentsAndPicturesAlike) {
  // Half a second at 30 pictures a second has 15 of them, 0 to 14. NumberOf draws moments outside
  // to the nearer end and takes NAN as 0.
  const FilmGrid grid{0.5, 30, 1 / 60.};
  EXPECT_EQ(grid.Count(), 15);
  EXPECT_EQ(grid.NumberOf(-1), 0);
  EXPECT_EQ(grid.NumberOf(9), 14);
  EXPECT_EQ(grid.NumberOf(NAN), 0);
  for (const double rate : {1., 24., 30000 / 1001., 60.}) {
    const FilmGrid film{100, rate, 0.5 / rate};
    for (int i = 0; i < film.Count(); ++i) {
      // i / rate is often not exact, so a plain rounding down could give i - 1. Both ways have to
      // lead back to i.
      ASSERT_EQ(film.NumberOf(i / rate), i);
      ASSERT_EQ(film.FirstFrom(i / rate), i);
    }
  }
  EXPECT_EQ(grid.FirstFrom(-INFINITY), 0);
  // One past the last picture, as none begins so late; NumberOf would stop at 14.
  EXPECT_EQ(grid.FirstFrom(INFINITY), 15);
}

TEST(FilmGrid, PicturesAheadAreWorthMoreThanThoseBehind) {
  const struct {
    int number, direction, first, last;
  } cases[] = {{990, 1, 855, 999}, {500, 1, 464, 608}, {500, -1, 392, 536}, {0, -1, 0, 144}, {3, 1, 0, 144}};
  // From 1000 pictures 145 are chosen. At 500 going forwards, 36 lie behind and 108 ahead, so 464
  // to 608; going backwards it is the other way round. Near an end the span moves instead of
  // shrinking: at 990 it would reach 1098, so it becomes 855 to 999, still 145 pictures.
  for (const auto& c : cases) {
    const FilmSpan span = SpanAround(c.number, c.direction, 1000, 145);
    EXPECT_EQ(span.first, c.first) << c.number;
    EXPECT_EQ(span.last, c.last) << c.number;
  }
}

}  // namespace
