/*
 * Checks the making of a film from clips and sound traces, from the layout of the fields to the
 * finished file. For each picture Compose draws the scene and Append adds the result with its
 * sound; Finish completes the file, which is then read back. The fixture holds the waves and the
 * scene that Compose works from. Other tests end a film by an error or from a second thread and
 * look at what remains in the folder.
 */
#include "instrument/media/video_synth_render.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <numbers>
#include <thread>

#include "instrument/media/film_files.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/steady_clock.h"
#include "support/temporary_folder.h"

namespace {

using namespace VelmoraVideoMedia;

TEST(VideoMatrix, RowsAreEvenAndTheLastOneIsFilled) {
  const struct {
    int count, width, height;
    std::vector<int> rows;
  } cases[] = {{0, 1280, 720, {}},        {1, 1280, 720, {1}},
               {2, 1280, 720, {2}},       {3, 1280, 720, {2, 1}},
               {5, 1280, 720, {3, 2}},    {9, 1280, 720, {4, 4, 1}},
               {5, 720, 1280, {2, 2, 1}}, {24, 1280, 721, {4, 4, 4, 4, 4, 4}}};
  for (const auto& c : cases) {
    const std::vector<MatrixCell> cells = MatrixCells(c.count, c.width, c.height);
    ASSERT_EQ(cells.size(), size_t(c.count));
    int64_t area = 0;
    size_t i = 0;
    for (size_t row = 0; row < c.rows.size(); ++row) {
      for (int column = 0; column < c.rows[row]; ++column, ++i) {
        // Fields take their edges from the same division, so neighbours meet even if it leaves a
        // rest: three in 1280 pixels begin at 0, 426 and 853.
        EXPECT_EQ(cells[i].x0, c.width * column / c.rows[row]);
        EXPECT_EQ(cells[i].y1, c.height * static_cast<int>(row + 1) / static_cast<int>(c.rows.size()));
        area += int64_t{cells[i].x1 - cells[i].x0} * (cells[i].y1 - cells[i].y0);
      }
    }
    // Together with the edges above, the sum shows that a last row with fewer fields still takes
    // the whole width.
    EXPECT_EQ(area, c.count ? int64_t{c.width} * c.height : 0) << "no gaps";
  }
}

// Its line is as thick and as bright everywhere, steep or flat, and stays in its field.
TEST(VideoMatrix, ATraceFollowsTheSound) {
  Frame canvas{400, 300, 0, std::vector<uint8_t>(400 * 300 * 4)};
  const MatrixCell cell{50, 40, 350, 260};
  auto wave = std::make_unique<VideoSynthWaveformBuffer::Snapshot>();
  constexpr int kColumns = VideoSynthWaveformBuffer::kColumns;
  for (int i = 0; i < kColumns; ++i) {
    // One wave across the field, with peaks of 1.2 so that the limit at 1 is tested too.
    const auto value = static_cast<float>(1.2 * std::sin(2 * std::numbers::pi * i / (kColumns - 1)));
    wave->columns[i] = {value, value};
  }
  TracePainter().Draw(canvas, cell, *wave, {200, 100, 50}, 2);
  const auto at = [&](int x, int y) { return &canvas.pixels[(size_t(y) * canvas.width + x) * 4]; };
  for (int x = 0; x < canvas.width; ++x) {
    double sum = 0, centre = 0;
    for (int y = 0; y < canvas.height; ++y) {
      // Only light above the background counts. Its sum is the thickness of the line in this
      // column, and its centre the height.
      const double light = at(x, y)[0] > kMatrixCentre.red ? at(x, y)[0] : 0;
      sum += light;
      centre += light * (y + 0.5);
    }
    if (x < cell.x0 || x >= cell.x1) {
      ASSERT_EQ(sum, 0) << x;
      continue;
    }
    const double phase = 2 * std::numbers::pi * (x + 0.5 - cell.x0) / 300;
    const double value = std::clamp(1.2 * std::sin(phase), -1.0, 1.0);
    // Rows per column, from the derivative of the wave; where the value is held at the limit the
    // line is flat.
    const double slope =
        std::fabs(value) < 1 ? 0.45 * 220 * 1.2 * std::cos(phase) * 2 * std::numbers::pi / 300 : 0;
    // A value of 1 is at 40 + 220 * 0.05 = 51 and -1 at 249, so the line keeps away from the edges
    // at 40 and 260.
    ASSERT_NEAR(centre / sum, 40 + 220 * (0.5 - 0.45 * value), 0.8) << x;
    // Measured upright, a slanted line is thicker: at the steepest place the slope is about 2.49,
    // and a line of 2 covers about 5.4 pixels.
    ASSERT_NEAR(sum / 200, 2 * std::hypot(1, slope), 0.7) << x;
  }
}

class FilmOfASong : public testing::Test {
 protected:
  // At 30 pictures a second, 1600 samples belong to each.
  static constexpr int kRate = 48000, kPerPicture = kRate / VideoSynthRender::kFps;

  void Play(int frames) {
    std::vector<float> tone(frames);
    for (int i = 0; i < frames; ++i) tone[i] = static_cast<float>(std::sin(0.03 * i));
    for (auto& wave : mWaves->blocks) wave.Write(tone.data(), tone.data(), frames, 1, -1, -1);
    for (auto& wave : mWaves->tracks) wave.Write(tone.data(), tone.data(), frames, 1, -1, -1);
  }
  static void ShowFilm(VideoSynthRender::Source& source, const TestFilm& film, double seconds) {
    // The last value is the place in the clip from 0 to 1. Ten seconds give a third of it, and the
    // number read for that below is 250.
    source = {true, FilmPath(film).string(), 0, 1, seconds / 30};
  }
  // What a field shows, if it is a numbered picture as it was.
  static Frame Field(const Frame& picture, const MatrixCell& cell) {
    Frame field{cell.x1 - cell.x0, cell.y1 - cell.y0};
    for (int y = cell.y0; y < cell.y1; ++y) {
      // Rows are cut out one by one, because those of the whole picture are longer than the
      // field's.
      const auto row = picture.pixels.begin() + (size_t(y) * picture.width + cell.x0) * 4;
      field.pixels.insert(field.pixels.end(), row, row + size_t(field.width) * 4);
    }
    return field;
  }

  TemporaryFolder mFolder;
  std::filesystem::path mPath = mFolder / "song.mp4";
  std::unique_ptr<VideoSynthWaves> mWaves = std::make_unique<VideoSynthWaves>();
  VideoSynthRender::Scene mScene;
};

TEST_F(FilmOfASong, HasFilmsAndTracesInTheirFieldsAndTheSound) {
  constexpr int kPictures = 45;
  VideoSynthRender film(mPath, 640, 128, kRate, *mWaves);
  ASSERT_EQ(film.Error(), "");
  // Two channels, interleaved; Append counts frames, so it gets half the size of this vector.
  const std::vector<float> sound(2 * kPerPicture, 0.25f);
  mScene.sources[6].active = true;
  mScene.audioTracks[3].enabled = true;
  for (int i = 0; i < kPictures; ++i) {
    Play(kPerPicture);
    // 640 x 64 pixels: the field shows the middle half of their width, in their own size.
    ShowFilm(mScene.sources[2], kLongGroups, 4 + i / 30.);
    ASSERT_TRUE(film.Compose(mScene)) << film.Error();
    ASSERT_TRUE(film.Append(i, int64_t{i} * kPerPicture, sound.data(), kPerPicture)) << film.Error();
    if (i == 40) {
      // The sources come first, in their order, then the tracks: the clip in source 2, the trace
      // of source 6 and that of track 3.
      const auto cells = MatrixCells(3, 640, 128);
      const Frame shown = Field(film.Picture(), cells[0]);
      const int number = kLongGroups.PictureAt(4 + i / 30.);
      for (int bar = 3; bar < 7; ++bar) {
        // Bars are 64 pixels wide and the field begins 2.5 bars into the clip, so the middle of
        // bar 3 is at 64 and that of bar 6 at 256. Bars 2 and 7 are cut, so only four bits can be
        // read.
        const uint8_t value = shown.pixels[(size_t(16) * shown.width + (bar - 2.5 + 0.5) * 64) * 4 + 1];
        EXPECT_EQ(value > 127, (number >> bar & 1) == 1) << bar;
      }
      const auto colours = [&](const MatrixCell& cell, int channel) {
        int most = 0;
        const Frame field = Field(film.Picture(), cell);
        // Steps of four stay on one channel, and the brightest value is enough to tell the colour
        // of a thin line.
        for (size_t p = channel; p < field.pixels.size(); p += 4) most = std::max<int>(most, field.pixels[p]);
        return most;
      };
      EXPECT_GT(colours(cells[1], 1), 210) << "a block's trace is green";
      EXPECT_GT(colours(cells[2], 2), 235) << "a track's is blue";
    }
  }
  ASSERT_TRUE(film.Finish()) << film.Error();
  std::string error;
  const auto reader = CreateReader(mPath, error, 0, false);
  ASSERT_TRUE(reader) << error;
  EXPECT_EQ(reader->GetInfo().frameRate, 30);
  // 45 pictures at 30 a second, and as many times 1600 samples at 48000.
  EXPECT_NEAR(reader->GetInfo().videoDuration, 1.5, 1e-6);
  EXPECT_NEAR(reader->GetInfo().audioDuration, 1.5, 1e-3);
}

// A small film grows until it covers the picture.
TEST_F(FilmOfASong, AFilmFillsTheWholePictureWhenItIsAlone) {
  VideoSynthRender film(mPath, 1280, 128, kRate, *mWaves);
  ShowFilm(mScene.sources[7], kLongGroups, 10);
  ASSERT_TRUE(film.Compose(mScene)) << film.Error();
  EXPECT_EQ(NumberIn(film.Picture()), 250);
}

TEST_F(FilmOfASong, AFilmThatCannotBeShownEndsItWithAReason) {
  ASSERT_TRUE(WriteFile(mPath, "the older film"));
  ASSERT_TRUE(WriteFile(mFolder / "text.mp4", "a letter"));
  {
    // The film lives in a block of its own, so that it has cleaned up before the folder is looked
    // at.
    VideoSynthRender film(mPath, 640, 360, kRate, *mWaves);
    mScene.sources[0].active = mScene.sources[4].active = true;
    ASSERT_TRUE(film.Compose(mScene));
    mScene.sources[2] = {true, (mFolder / "text.mp4").string()};
    EXPECT_FALSE(film.Compose(mScene));
    // Sources count from 0, but the message counts from 1.
    EXPECT_EQ(film.Error().rfind("OSC 3: ", 0), 0u) << film.Error();
    EXPECT_GT(film.Error().size(), 10u);
  }
  std::string bytes;
  ASSERT_TRUE(ReadFile(mPath, 1 << 20, bytes));
  // An unfinished film must not touch what is at its path. The count of two files shows that
  // nothing else was left behind.
  EXPECT_TRUE(bytes == "the older film");
  EXPECT_EQ(mFolder.Count(), 2);
}

TEST_F(FilmOfASong, StoppingItLeavesNothing) {
  // Stops come after 0 to 70 milliseconds, to hit the work at different stages.
  for (int i = 0; i < 8; ++i) {
    VideoSynthRender film(mPath, 640, 360, kRate, *mWaves);
    double stopped = 0;
    std::thread other([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(10 * i));
      stopped = SteadySeconds();
      film.Stop();
    });
    bool goesOn = true;
    for (int k = 0; goesOn; ++k) {
      // The places jump by 77 pictures each round and start again after 750, which is 30 seconds
      // at 25 a second, so the four clips aren't simply played on.
      for (int b = 0; b < 4; ++b) ShowFilm(mScene.sources[b], kLongGroups, (k * 77 + b * 200) % 750 / 25.);
      // There is no end to the loop but Stop, which makes Compose or Append return false.
      goesOn = film.Compose(mScene) && film.Append(k, 0, nullptr, 0);
    }
    // The time is written by the other thread, so it may only be read after joining.
    other.join();
    EXPECT_LT(SteadySeconds() - stopped, 120) << "usually a few milliseconds";
    // Being stopped isn't an error, though Finish refuses.
    EXPECT_EQ(film.Error(), "");
    EXPECT_FALSE(film.Finish());
  }
  EXPECT_EQ(mFolder.Count(), 0);
}

}  // namespace
