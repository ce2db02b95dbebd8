#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "editor/films/film_recorder.h"
#include "editor/films/film_services_stand_in.h"
#include "editor/films/synth_matrix.h"
#include "instrument/media/film_files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

class FilmRecording : public testing::Test {
 protected:
  static constexpr int kRate = 48000;

  FilmRecording() {
    services.folder = folder / "Temp";
    services.blocks[2] = {.on = true, .film = {.path = FilmPath(kLongGroups), .start = 0.2, .end = 0.6}};
  }
  // Half a second or so, with the film somewhere in its part; -1 for rest.
  void Hear(int frames, double from, double to) {
    for (int i = 0; i < frames; ++i) {
      services.heard.insert(services.heard.end(), 2, 0.25f);
      services.seen.push_back(static_cast<float>(from + (to - from) * i / frames));
    }
    recorder.Update();
  }
  void WaitForFilm() {
    while (recorder.Now() == FilmRecorder::State::kExporting) {
      recorder.Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  }

  TemporaryFolder folder;
  FilmServicesStandIn services;
  FilmRecorder recorder{services};
};

TEST_F(FilmRecording, ATakeShowsWhatWasSeenPausesIncluded) {
  services.blocks[2].place = 0.5;
  recorder.Start(2);
  ASSERT_EQ(recorder.Now(), FilmRecorder::State::kRecording);
  Hear(kRate / 2, 0, 0.1);
  Hear(kRate / 2, -1, -1);
  Hear(kRate / 2, 1, 0.9);
  EXPECT_NEAR(recorder.Seconds(), 1.5, 1e-9);
  recorder.Stop();
  EXPECT_FALSE(services.isTaken);
  WaitForFilm();
  ASSERT_EQ(services.told, "");
  ASSERT_EQ(services.offered.parent_path(), services.folder);

  std::string error;
  const auto reader = VelmoraVideoMedia::CreateReader(services.offered, error, 0, false);
  ASSERT_TRUE(reader) << error;
  EXPECT_NEAR(reader->GetInfo().audioDuration, 1.5, 0.001);
  VelmoraVideoMedia::Frame frame;
  for (const double seconds : {0.0, 0.24, 0.48, 0.6, 0.96, 1.04, 1.4}) {
    const double place = seconds < 0.5 ? 0.2 * seconds : seconds < 1 ? 0.5 : 1 - 0.2 * (seconds - 1);
    ASSERT_TRUE(reader->ReadFrame(seconds, frame, error)) << error;
    EXPECT_NEAR(NumberIn(frame), (0.2 + 0.4 * place) * 750, 1.5) << seconds;
  }
}

TEST_F(FilmRecording, AnotherFilmEndsTheTakeAndKeepsWhatWasPlayed) {
  recorder.Start(2);
  Hear(kRate / 4, 0, 0.1);
  services.blocks[2].film = {};
  recorder.Update();
  EXPECT_EQ(recorder.Now(), FilmRecorder::State::kExporting);
  recorder.Start(2);  // not meanwhile
  WaitForFilm();
  EXPECT_TRUE(std::filesystem::exists(services.offered));
  EXPECT_EQ(recorder.Block(), -1);
  recorder.Start(2);
  EXPECT_EQ(recorder.Now(), FilmRecorder::State::kIdle) << "there is no film any more";
}

TEST_F(FilmRecording, TroubleIsToldAndAClosingWindowLeavesNothing) {
  services.blocks[2].film.path = folder / "lost.mp4";
  recorder.Start(2);
  Hear(4800, 0, 0.1);
  recorder.Stop();
  WaitForFilm();
  EXPECT_NE(services.told, "");
  EXPECT_TRUE(services.offered.empty());
  services.blocks[2].film.path = FilmPath(kLongGroups);
  for (const bool stops : {false, true}) {
    FilmRecorder closing(services);
    closing.Start(2);
    EXPECT_TRUE(services.isTaken);
    services.heard.assign(2 * kRate * 5, 0);
    services.seen.assign(kRate * 5, 0.3f);
    closing.Update();
    if (stops) closing.Stop();
  }
  EXPECT_FALSE(services.isTaken);
  EXPECT_TRUE(std::filesystem::is_empty(services.folder));
}

TEST(SynthMatrix, HasAFieldForEachSoundAndWritesOnlyTheirWaves) {
  FilmServicesStandIn services;
  SynthMatrix matrix(services);
  EXPECT_FALSE(matrix.Update(0, 0));
  for (const int b : {1, 3, 6}) services.blocks[b].on = true;
  services.blocks[3].film.path = FilmPath(kLongGroups);
  services.tracks = {{0, "Sidechain"}, {4, "Voice"}};
  EXPECT_TRUE(matrix.Update(900, 400));
  ASSERT_EQ(matrix.Fields().size(), 5u);
  EXPECT_TRUE(matrix.Fields()[1].isFilm);
  EXPECT_EQ(matrix.Fields()[4].source, 12);
  EXPECT_EQ(matrix.Cells()[3].x1, 450) << "two share the lower row";
  EXPECT_EQ(services.shown, (std::pair<uint32_t, uint32_t>(0b1000010, 0b10001)));
  EXPECT_FALSE(matrix.Update(900, 400)) << "nothing is new";
  matrix.Close();
  EXPECT_EQ(services.shown, (std::pair<uint32_t, uint32_t>(0, 0)));
}

TEST(SynthMatrix, APulledTraceChangesItsSpeedOnce) {
  FilmServicesStandIn services;
  SynthMatrix matrix(services);
  matrix.BeginPull(9, 500);
  for (int y = 500; y >= 413; --y) matrix.Pull(static_cast<float>(y), false);
  EXPECT_NEAR(matrix.SpeedOf(9), 2, 0.01);
  EXPECT_EQ(services.edits, 0);
  matrix.EndPull();
  EXPECT_NEAR(services.speeds[9], 2, 0.01);
  EXPECT_EQ(services.edits, 1) << "one undo step";
  matrix.ResetSpeed(9);
  EXPECT_EQ(services.speeds[9], 1);
  matrix.BeginPull(2, 0);
  matrix.Pull(-10000, false);
  EXPECT_EQ(matrix.SpeedOf(2), VideoSynthWaveformBuffer::kFastest);
  matrix.Pull(3, false);
  EXPECT_EQ(matrix.SpeedOf(2), 1) << "near to 1 it is 1";
  matrix.Pull(3, true);
  EXPECT_NE(matrix.SpeedOf(2), 1);
}

}  // namespace
}  // namespace editor
