/*
 * Films that are cut, damaged, lying or oddly timed are made with ffmpeg or by changing bytes, and
 * the reader has to answer with well formed pictures or a message. A test puts its file into the
 * fixture's temporary folder, opens it through Open and reads at chosen moments. Reader and
 * fixture share mError, which has to be cleared before a call whose message counts. mRead counts
 * the pictures TryOut got, so a test can ask for many or for none.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "instrument/media/film_files.h"
#include "instrument/media/films/film_reader.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace {

using VelmoraVideoMedia::Frame;

class HostileFilm : public testing::Test {
 protected:
  std::string Bytes(const std::filesystem::path& path) {
    std::string bytes;
    EXPECT_TRUE(ReadFile(path, 1 << 30, bytes)) << path;
    return bytes;
  }
  std::unique_ptr<FilmReader> Open(const std::filesystem::path& path, bool prefetch = false) {
    mError.clear();
    auto reader = FilmReader::Open(path, mError, 320, prefetch, mCache);
    // Either a reader or a message, not both and not neither.
    EXPECT_NE(reader == nullptr, mError.empty()) << path;
    return reader;
  }
  // Pictures or a message, whatever is in it.
  void TryOut(const std::string& name, const std::string& bytes) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(WriteFile(mFolder / name, bytes));
    const auto reader = Open(mFolder / name);
    if (!reader) return;
    // The order goes to the end, back to the middle and forward again, so the reader has to jump
    // both ways.
    for (const double place : {0.0, 1.0, 0.5, 0.9}) {
      Frame frame;
      mError.clear();
      const bool read = reader->ReadFrame(place * reader->GetInfo().duration, frame, mError);
      EXPECT_TRUE(read ? frame.IsWellFormed() : !mError.empty());
      mRead += read;
    }
  }
  void Run(const std::string& command) {
    // A fatal failure here leaves only this helper; the test that called it goes on.
    ASSERT_EQ(std::system(("cd '" + mFolder.Path().string() + "' && " + command).c_str()), 0) << command;
  }

  // Has to stay above mCache, whose folder lies in it and which is built after it.
  TemporaryFolder mFolder;
  PreviewCache mCache{mFolder / "cache"};
  std::string mError;
  int mRead = 0;
};

TEST_F(HostileFilm, CutOrDamagedAnywhereGivesPicturesOrAMessage) {
  const TestFilm films[] = {kFilms[3], kFilms[4], kFilms[10]};
  MakeFilms(films);
  // With its list of pictures in front, a film that was cut still opens.
  Run("ffmpeg -nostdin -v error -i '" + FilmPath(films[2]).string() +
      "' -c copy -movflags +faststart front.mp4");
  const std::string whole[] = {Bytes(FilmPath(films[0])), Bytes(FilmPath(films[1])),
                               Bytes(mFolder / "front.mp4")};
  const char* names[] = {"cut.webm", "cut.avi", "cut.mp4"};
  for (int i = 0; i < 3; ++i) {
    for (const double part : {0.0, 0.001, 0.01, 0.1, 0.4, 0.7, 0.99}) {
      const auto place = static_cast<size_t>(part * static_cast<double>(whole[i].size()));
      TryOut(names[i], whole[i].substr(0, place));
      std::string damaged = whole[i];
      // Spoils every seventh byte of the next 1000, at most 143 of them, so damage falls in the
      // header for part 0.0 and near the end for 0.99.
      for (size_t n = place; n < std::min(place + 1000, damaged.size()); n += 7) damaged[n] ^= 0x55;
      TryOut(names[i], damaged);
    }
  }
  // Three films, seven places, cut and damaged, four moments each: 168 attempts, of which more
  // than 60 must give a picture.
  EXPECT_GT(mRead, 60);
}

TEST_F(HostileFilm, ALengthOfThirtyYearsIsNotBelieved) {
  const TestFilm& film = kFilms[10];
  std::string bytes = Bytes(FilmPath(film));
  // Big endian, behind version, flags and two dates: the scale and the length.
  for (const std::string box : {"mvhd", "mdhd"}) {
    const size_t place = bytes.find(box);
    ASSERT_NE(place, std::string::npos);
    // Counted from the name of the box: 4 bytes of name, 4 of version and flags, 8 of dates and 4
    // of scale put the length at 20. The new value is 4294967280 ticks.
    bytes.replace(place + 20, 4, "\xff\xff\xff\xf0");
  }
  ASSERT_TRUE(WriteFile(mFolder / "years.mp4", bytes));
  const auto reader = Open(mFolder / "years.mp4", true);
  ASSERT_TRUE(reader) << mError;
  // Both boxes now lie, so the true length has to come from somewhere else in the film.
  EXPECT_NEAR(reader->GetInfo().duration, film.Length(), 0.1);
  reader->WaitForPrefetch();
}

// Then the background must not look at each moment.
TEST_F(HostileFilm, PicturesMayStandStillForYears) {
  Run("ffmpeg -nostdin -v error -f lavfi -i color=s=64x64:r=1:d=5 -vf 'settb=1,setpts=N*200000000' -vsync "
      "vfr "
      "-enc_time_base 1 -video_track_timescale 1 -c:v mjpeg years.mov");
  const auto reader = Open(mFolder / "years.mov", true);
  ASSERT_TRUE(reader) << mError;
  // The five pictures stand at 0, 2e8, 4e8, 6e8 and 8e8 seconds, as a tick is one second long.
  EXPECT_GT(reader->GetInfo().duration, 7e8);
  reader->WaitForPrefetch();
  Frame frame;
  ASSERT_TRUE(reader->ReadFrame(5e8, frame, mError)) << mError;
  // 5e8 lies between two pictures; the one that began last before it is shown, with its own time
  // and not the one asked for.
  EXPECT_DOUBLE_EQ(frame.time, 4e8);
}

TEST_F(HostileFilm, HugePicturesAreRefusedBeforeTheyTakeMemory) {
  Run("ffmpeg -nostdin -v error -f lavfi -i color=s=20000x16:r=5:d=1 -c:v mjpeg huge.mov");
  EXPECT_FALSE(Open(mFolder / "huge.mov"));
  EXPECT_EQ(mError, "The selected video has invalid dimensions or duration.");

  // The header is modest, the pictures themselves are not.
  std::string bytes = Bytes(FilmPath(kFilms[11]));
  // Height, then width, big endian: 64 by 640 becomes 60000 by 60000. The lengths are given
  // because the first byte is zero and would end a C string.
  const std::string size("\x00\x40\x02\x80", 4), sides("\xea\x60\xea\x60", 4);
  int changed = 0;
  for (size_t at = bytes.find("\xff\xc0"); at != std::string::npos; at = bytes.find("\xff\xc0", at + 1)) {
    // In a JPEG frame header the sides follow two bytes of marker, two of length and one of depth,
    // hence 5. The comparison passes over other places where the two marker bytes happen to stand.
    if (bytes.compare(at + 5, 4, size) == 0) bytes.replace(at + 5, 4, sides), ++changed;
  }
  ASSERT_EQ(changed, kFilms[11].pictures);
  TryOut("liar.mov", bytes);
  // Refusal at opening and failure at each read are both fine, as long as no picture comes out.
  EXPECT_EQ(mRead, 0);
}

TEST_F(HostileFilm, PicturesMayChangeTheirSizeInMidFilm) {
  const TestFilm& film = kFilms[2];
  constexpr int kPictures = 50;  // of each size
  Run("ffmpeg -nostdin -v error -i '" + FilmPath(film).string() + "' -an -c copy -frames:v " +
      std::to_string(kPictures) +
      " a.webm -an -vf scale=480:96:flags=neighbor -c:v libvpx-vp9 -deadline realtime -cpu-used 8 "
      "-frames:v " +
      std::to_string(kPictures) +
      " b.webm && printf 'file a.webm\\nfile b.webm\\n' > list && "
      "ffmpeg -nostdin -v error -f concat -i list -c copy both.webm");
  const auto reader = Open(mFolder / "both.webm");
  ASSERT_TRUE(reader) << mError;
  for (int i = 0; i < 2 * kPictures; i += 5) {
    Frame frame;
    ASSERT_TRUE(reader->ReadFrame(i / film.rate, frame, mError)) << mError;
    // The second half has 480 by 96 pixels, which is 5 to 1, yet its frames keep the 320 by 32 of
    // the first half.
    EXPECT_EQ(frame.width, 320);
    EXPECT_EQ(frame.height, 32);
    // The numbers start again with the second half: picture 55 shows 5.
    EXPECT_NEAR(NumberIn(frame), i % kPictures, 1);
  }
}

TEST_F(HostileFilm, APlaylistIsNoFilm) {
  const std::string other = FilmPath(kFilms[10]).string();
  for (const std::string& text : {"ffconcat version 1.0\nfile '" + other + "'\n",
                                  "#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n" + other + "\n"}) {
    ASSERT_TRUE(WriteFile(mFolder / "list.mp4", text));
    EXPECT_FALSE(Open(mFolder / "list.mp4"));
  }
}

}  // namespace
