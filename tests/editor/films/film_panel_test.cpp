#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <tuple>

#include "editor/films/film_recorder.h"
#include "editor/films/film_services_stand_in.h"
#include "editor/films/synth_matrix.h"
#include "instrument/media/film_files.h"
#include "patience.h"
#include "support/decoding/decode_audio.h"
#include "support/full_disk.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;

namespace editor {
namespace {

class FilmRecording : public testing::Test {
 protected:
  static constexpr int kRate = 48000;

  FilmRecording() {
    services.folder = folder / "Temp";
    // Block 2 plays the part from 0.2 to 0.6 of the film; the places in a take count within this
    // part.
    services.blocks[2] = {.on = true, .film = {.path = FilmPath(kLongGroups), .start = 0.2, .end = 0.6}};
  }
  // The film is somewhere in its part; -1 for rest.
  void Hear(int frames, double from, double to, float level = 0.25f) {
    // One frame is two samples of the same level and one place, which moves evenly between the two
    // ends: from 0 to 0.1 over 100 frames, frame 50 is at 0.05.
    for (int i = 0; i < frames; ++i) {
      services.heard.insert(services.heard.end(), 2, level);
      services.seen.push_back(static_cast<float>(from + (to - from) * i / frames));
    }
    recorder->Update();
  }
  void Record(int frames, float level = 0.25f) {
    recorder->Start(2);
    ASSERT_TRUE(recorder->IsRecording());
    Hear(frames, 0, 0.1, level);
    recorder->Stop();
  }
  void WaitFor(const std::function<bool()>& holds) {
    EXPECT_TRUE(Eventually(holds, [this] {
      recorder->Update();
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }));
  }
  // Takes the next film, and gives its path.
  fs::path SaveFilm(const char* name) {
    // The offer is taken off the list before it is answered, so the next call gets the next film.
    // The last wait ends when the recorder has nothing in hand any more, and then the file can be
    // read.
    WaitFor([this] { return !services.offers.empty(); });
    if (services.offers.empty()) return {};
    const auto offer = services.offers.front();
    services.offers.erase(services.offers.begin());
    EXPECT_TRUE(offer.name.ends_with(".mp4")) << offer.name;
    offer.answer(folder / name);
    WaitFor([this] { return !recorder->Now(); });
    return folder / name;
  }
  static std::shared_ptr<const SampleBuffer> SoundOf(const fs::path& file) {
    return LoadSampleBuffer(file, KeepChannels::FirstTwo);
  }
  static float Peak(const SampleBuffer& sound) {
    return *std::max_element(sound.left.begin(), sound.left.end());
  }
  void Restart() {
    // The old recorder has to be gone before the new one is made; assigning the new one alone
    // would let both live for a moment on the same folder.
    recorder = nullptr;
    recorder = std::make_unique<FilmRecorder>(services);
    recorder->Resume();
  }

  TemporaryFolder folder;
  FilmServicesStandIn services;
  // Declared last, so it goes before the services and the folder that it uses.
  std::unique_ptr<FilmRecorder> recorder = std::make_unique<FilmRecorder>(services);
};

TEST_F(FilmRecording, ATakeShowsWhatWasSeenPausesIncluded) {
  services.blocks[2].place = 0.5;
  recorder->Start(2);
  Hear(kRate / 2, 0, 0.1);
  Hear(kRate / 2, -1, -1);
  Hear(kRate / 2, 1, 0.9);
  EXPECT_NEAR(recorder->Seconds(), 1.5, 1e-9);
  EXPECT_EQ(recorder->Block(), 2);
  recorder->Stop();
  EXPECT_FALSE(services.isTaken);
  EXPECT_EQ(recorder->Block(), -1);
  const fs::path film = SaveFilm("film.mp4");
  EXPECT_EQ(services.told, "");
  EXPECT_TRUE(fs::is_empty(services.folder)) << "nothing is kept twice";

  std::string error;
  const auto reader = VelmoraVideoMedia::CreateReader(film, error, 0, false);
  ASSERT_TRUE(reader) << error;
  EXPECT_NEAR(reader->GetInfo().audioDuration, 1.5, 0.001);
  VelmoraVideoMedia::Frame frame;
  for (const double seconds : {0.0, 0.24, 0.48, 0.6, 0.96, 1.04, 1.4}) {
    // These are the three stretches heard above: forward from 0 to 0.1, a rest that shows the
    // block's own place 0.5, then back from 1. At 1.4 s the place is 0.92, which is 0.568 of the
    // whole film and picture 426.
    const double place = seconds < 0.5 ? 0.2 * seconds : seconds < 1 ? 0.5 : 1 - 0.2 * (seconds - 1);
    ASSERT_TRUE(reader->ReadFrame(seconds, frame, error)) << error;
    EXPECT_NEAR(NumberIn(frame), (0.2 + 0.4 * place) * 750, 1.5) << seconds;
  }
}

TEST_F(FilmRecording, TheNextTakeWaitsForNoFilm) {
  Record(kRate * 2);
  recorder->Update();
  EXPECT_TRUE(recorder->Now());
  recorder->Start(2);
  EXPECT_EQ(recorder->Waiting(), 1);
  Hear(kRate / 2, 0, 0.1, 3);
  recorder->Stop();
  EXPECT_NEAR(SoundOf(SaveFilm("first.mp4"))->frameCount, kRate * 2, 50);
  const auto loud = SoundOf(SaveFilm("second.mp4"));
  EXPECT_NEAR(loud->frameCount, kRate / 2, 50);
  EXPECT_NEAR(loud->left[kRate / 4], 1, 0.1) << "as loud as it can be without a cut sample";
}

TEST_F(FilmRecording, AnotherFilmEndsTheTakeAndKeepsWhatWasPlayed) {
  recorder->Start(2);
  Hear(kRate / 4, 0, 0.1);
  services.blocks[2].film = {};
  recorder->Update();
  EXPECT_FALSE(recorder->IsRecording());
  recorder->Start(2);
  EXPECT_FALSE(recorder->IsRecording()) << "there is no film any more";
  EXPECT_TRUE(fs::exists(SaveFilm("film.mp4")));
}

TEST_F(FilmRecording, EachRateOfTheDeviceHasAFilmOfItsOwn) {
  recorder->Start(2);
  Hear(kRate / 2, 0, 0.1);
  // The first film still gets the quarter second that was heard at the old rate: 24000 + 12000
  // frames at 48000 make 0.75 s. The second holds 96000 frames at 96000, one second.
  services.rate = 96000;
  Hear(kRate / 4, 0.1, 0.2);  // the end of the old one comes after the change
  EXPECT_TRUE(recorder->IsRecording());
  EXPECT_EQ(recorder->Block(), 2);
  Hear(96000, 0.2, 0.3);
  recorder->Stop();
  for (const auto& [name, rate, seconds] : {std::tuple{"a.mp4", 48000, 0.75}, {"b.mp4", 96000, 1.0}}) {
    const auto sound = SoundOf(SaveFilm(name));
    EXPECT_EQ(sound->sampleRate, rate);
    EXPECT_NEAR(sound->frameCount / sound->sampleRate, seconds, 0.001);
  }
}

TEST_F(FilmRecording, AWindowThatClosesAtAnyMomentLeavesTheTakeForTheNextOne) {
  for (const int moment : {0, 1, 2}) {  // records, writes, asks
    recorder->Start(2);
    Hear(kRate, 0, 0.1);
    // 2000 samples are 1000 stereo frames that come after the last Hear(). They must be in the
    // film too, hence the 1000 above kRate at each of the moments.
    services.heard.assign(2000, 0.1f);  // this comes at the last moment
    services.seen.assign(1000, 0.1f);
    if (moment > 0) recorder->Stop();
    if (moment > 0) recorder->Update();
    if (moment > 1) WaitFor([this] { return !services.offers.empty(); });
    services.offers.clear();
    services.told.clear();
    Restart();
    EXPECT_FALSE(services.isTaken);
    const bool isAnnounced = services.told.starts_with("What you recorded last time is kept.");
    // At moment 1 the film may or may not be ready when the recorder goes, so whether the take is
    // announced isn't certain there.
    if (moment != 1) {
      EXPECT_EQ(isAnnounced, moment == 0) << "a film that is there is offered at once";
    }
    EXPECT_NEAR(SoundOf(SaveFilm("film.mp4"))->frameCount, kRate + 1000, 50) << moment;
    EXPECT_TRUE(fs::is_empty(services.folder)) << moment;
  }
}

TEST_F(FilmRecording, AllFilmsThatNobodyHasSavedAreOfferedAgain) {
  for (const size_t takes : {1, 2}) {
    Record(kRate / 4);
    WaitFor([&] { return services.offers.size() == takes; });
  }
  services.offers.clear();
  Restart();
  EXPECT_EQ(services.offers.size(), 2u);
}

TEST_F(FilmRecording, ATakeWhoseFilmCantBeWrittenIsKeptAndItsSoundCanBeSaved) {
  const fs::path film = folder / "film.mp4";
  services.blocks[2].film.path = film;
  const auto fail = [this](size_t takes) {
    Record(kRate / 2, 2);
    WaitFor([&] { return services.questions.size() == takes; });
    EXPECT_TRUE(services.questions.back().text.find("film.mp4") != std::string::npos);
  };
  fail(1);
  services.questions[0].answer(true);
  services.offers.at(0).answer(folder / "sound.wav");
  WaitFor([this] { return !recorder->Now(); });
  const auto sound = SoundOf(folder / "sound.wav");
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->frameCount, kRate / 2);
  EXPECT_EQ(Peak(*sound), 1);
  EXPECT_TRUE(fs::is_empty(services.folder)) << "the take is done";
  services.offers.clear();

  fail(2);
  services.questions[1].answer(false);
  services.questions[1].answer = nullptr;  // the dialog is gone
  fail(3);
  WaitFor([this] { return !recorder->Now(); });
  EXPECT_EQ(services.questions.size(), 3u) << "nobody is asked about the same take again";
  services.questions.clear();
  fs::copy_file(FilmPath(kLongGroups), film);
  Record(kRate / 4);
  // Two takes that were kept and the new one are written now that the film can be read.
  for (const char* name : {"a.mp4", "b.mp4", "c.mp4"}) EXPECT_TRUE(fs::exists(SaveFilm(name)));
  EXPECT_EQ(services.told, "");
}

TEST_F(FilmRecording, AFullDiskEndsTheTakeButLosesNothingOfIt) {
  {
    // A frame takes 12 bytes, so 300000 bytes hold 25000 frames, about half of the second that is
    // played. The limit lasts as long as this object, so the take that was kept can become a film
    // after the block.
    const FullDisk disk(300'000);
    recorder->Start(2);
    Hear(kRate, 0, 0.1);
    EXPECT_FALSE(recorder->IsRecording());
    EXPECT_FALSE(services.isTaken);
    ASSERT_EQ(services.questions.size(), 1u);
    EXPECT_TRUE(services.questions[0].text.starts_with("The disk is full. The take ends here."));
    services.questions[0].answer(false);
    services.questions.clear();
  }
  Record(kRate / 4);
  SaveFilm("next.mp4");
  EXPECT_NEAR(SoundOf(SaveFilm("full.mp4"))->frameCount, 300'000 / 12, 50);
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
  // The fields are blocks 1, 3 and 6, then the two tracks. Track 4 has source 12, so the sources
  // of tracks count from 8.
  EXPECT_EQ(matrix.Fields()[4].source, 12);
  EXPECT_EQ(matrix.Cells()[3].x1, 450) << "two share the lower row";
  // Bits 1 and 6 stand for the blocks, 0 and 4 for the tracks; block 3 shows its film, so its wave
  // isn't asked for.
  EXPECT_EQ(services.shown, (std::pair<uint32_t, uint32_t>(0b1000010, 0b10001)));
  EXPECT_FALSE(matrix.Update(900, 400)) << "nothing is new";
  matrix.Close();
  EXPECT_EQ(services.shown, (std::pair<uint32_t, uint32_t>(0, 0)));
}

TEST(SynthMatrix, AnAudioTrackHasNoFilmWhateverTheBlocksPlay) {
  FilmServicesStandIn services;
  SynthMatrix matrix(services);
  services.blocks[0].on = true;
  services.tracks = {{0, "Sidechain"}};
  matrix.Update(900, 400);
  const std::vector<float> tone(2 * VideoSynthWaveformBuffer::kColumns, 0.3f);
  for (const double now : {0.0, 0.1, 0.2}) {
    matrix.WaveIn(matrix.Fields()[0], now);
    services.waves->blocks[0].Write(tone.data(), tone.data(), static_cast<int>(tone.size()), 1, -1, -1);
  }
  ASSERT_NE(matrix.WaveIn(matrix.Fields()[0], 0.3).columns[0].max, 0);
  EXPECT_EQ(matrix.FilmIn(matrix.Fields()[1]).picture, nullptr);
}

TEST(SynthMatrix, APulledTraceChangesItsSpeedOnce) {
  FilmServicesStandIn services;
  SynthMatrix matrix(services);
  matrix.BeginPull(9, 500);
  // Pulling up by 87 doubles the speed. Until EndPull() the new speed is seen through SpeedOf()
  // alone, and the services get one edit at the end.
  for (int y = 500; y >= 413; --y) matrix.Pull(static_cast<float>(y), false);
  EXPECT_NEAR(matrix.SpeedOf(9), 2, 0.01);
  EXPECT_EQ(services.edits, 0);
  matrix.EndPull();
  EXPECT_NEAR(services.speeds[9], 2, 0.01);
  EXPECT_EQ(services.edits, 1) << "one undo step";
  matrix.ResetSpeed(9);
  EXPECT_EQ(services.speeds[9], 1);
  matrix.BeginPull(2, 0);
  // A pull far beyond the range stops at the fastest speed. Three down from the start snaps to 1,
  // unless the second argument is true.
  matrix.Pull(-10000, false);
  EXPECT_EQ(matrix.SpeedOf(2), VideoSynthWaveformBuffer::kFastest);
  matrix.Pull(3, false);
  EXPECT_EQ(matrix.SpeedOf(2), 1) << "near to 1 it is 1";
  matrix.Pull(3, true);
  EXPECT_NE(matrix.SpeedOf(2), 1);
}

}  // namespace
}  // namespace editor
