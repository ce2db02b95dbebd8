/*
 * Checks where in its film a block stands while notes play, which waves are written for the video
 * synth, and what a song gives when it is rendered to a file. Places are fractions of the sample,
 * read with FilmPlace after the player has run a counted number of frames at 48 kHz. The render
 * tests wait for the offline render to report, then compare files, picture data and sound.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <numbers>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/films.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song_fixture.h"
#include "instrument/media/video_media.h"
#include "instrument/numbers/block_params.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/temporary_folder.h"

using namespace velmora_seq;

namespace {

class Films : public SongPlayed {
 protected:
  // One second makes 48000 frames, so at key 60 the place moves by 1/48000 with each frame played.
  // Waveform 10 is the one that plays the loaded sample.
  void PlayTone(int block, double seconds) {
    std::vector<float> tone(static_cast<size_t>(seconds * 48000));
    for (size_t i = 0; i < tone.size(); ++i)
      tone[i] = static_cast<float>(std::sin(2 * std::numbers::pi * 100 * static_cast<double>(i) / 48000));
    velmora.Block(block).mSample.sampleBuffer.Replace(MakeSampleBuffer(std::move(tone), {}, 48000));
    player.Turn(block, BlockParam::kOscOn, 1);
    player.Turn(block, BlockParam::kWaveform, 10);
  }
  // The callback refers to a promise on this stack, so the wait for its result must stay before
  // the return. The range from 0 to 4 comes to two seconds of film.
  bool Render(const std::filesystem::path& file, bool video) {
    std::promise<bool> done;
    velmora.StartOfflineRender(
        0, 4, file, nullptr, [&](bool complete) { done.set_value(complete); }, video);
    return done.get_future().get();
  }
  std::string Bytes(const std::filesystem::path& file) {
    std::string bytes;
    EXPECT_TRUE(ReadFile(file, 1 << 28, bytes));
    return bytes;
  }

  const TemporaryFolder folder;
};

TEST_F(Films, FollowTheNewestNoteThatSoundsThroughTheBentSample) {
  PlayTone(0, 1);
  player.Turn(0, BlockParam::kPulseWidth, 20);
  // With a short release the newer note has died away long before the second reading.
  player.Turn(0, BlockParam::kRelease, 1);
  player.Press(60);
  player.Play(4800);
  // An octave up runs twice as fast: 2400 frames cover 4800 of 48000, a tenth of the time. Pulse
  // width 20 plays the first half of the sample in the first 20 % of the time, so the place is 0.5
  // * 0.1 / 0.2 = 0.25.
  player.Press(60 + 12);
  player.Play(2400);
  EXPECT_NEAR(FilmPlace(velmora, 0), 0.25, 0.01) << "a tenth of the time is a quarter of the sample";
  player.Release(60 + 12, player.now);
  // 4800 + 2400 + 16800 = 24000 frames since the older note began, which is half of its time. That
  // lies 0.3 into the remaining 0.8, over which the second half of the sample is spread: 0.6875.
  player.Play(24000 - 7200);
  EXPECT_NEAR(FilmPlace(velmora, 0), 0.5 + 0.5 * 0.3 / 0.8, 0.01) << "the older note goes on";
}

TEST_F(Films, RestWhereTheNextNoteBegins) {
  PlayTone(3, 1);
  player.Turn(3, BlockParam::kPhase, 90);
  // The place is read before the key and one frame after it. One frame moves it by about 0.00002,
  // far within the tolerance, so a jump at the start of the note would show. The last second lets
  // the note end before the next check.
  const auto check = [&](double place) {
    SCOPED_TRACE(place);
    player.Play(1024);
    EXPECT_NEAR(FilmPlace(velmora, 3), place, 1e-3);
    player.Press(60);
    player.Play(1);
    EXPECT_NEAR(FilmPlace(velmora, 3), place, 1e-3);
    player.Release(60, player.now);
    player.Play(48000);
  };
  player.Turn(3, BlockParam::kRelease, 1);
  // Phase 90 of 360 degrees is a quarter of the sample; played in reverse, a note begins as far
  // from the other end, at 0.75.
  check(0.25);
  player.Turn(3, BlockParam::kSampleReverse, 1);
  check(0.75);
  player.Turn(3, BlockParam::kSampleReverse, 0);
  // With this loop the note begins at the loop's edge and the phase no longer counts: at its start
  // going forward, at its end in reverse.
  player.Turn(3, BlockParam::kSampleLoop, 2);
  player.Turn(3, BlockParam::kSampleLoopStart, 0.4);
  player.Turn(3, BlockParam::kSampleLoopEnd, 0.6);
  check(0.4);
  player.Turn(3, BlockParam::kSampleReverse, 1);
  check(0.6);
}

TEST_F(Films, OnlyWavesThatAreLookedAtAreWritten) {
  const VideoSynthWaves& waves = velmora.View().waves;
  // Gives -1 for a wave that was never written, which is not the same as 0 for one written with
  // silence.
  const auto peak = [](const VideoSynthWaveformBuffer& wave) {
    const auto snapshot = std::make_unique<VideoSynthWaveformBuffer::Snapshot>();
    EXPECT_TRUE(wave.Read(*snapshot, 0, false, 1));
    float most = 0;
    for (const auto& column : snapshot->columns) most = std::max(most, std::fabs(column.max));
    return snapshot->writePosition ? most : -1;
  };
  player.Turn(1, BlockParam::kOscOn, 1);
  player.Turn(1, BlockParam::kWaveform, 0);
  player.Press(60);
  player.Play(4096);
  EXPECT_EQ(peak(waves.blocks[1]), -1);
  // Each bit stands for one wave: blocks 1 and 2, and track 0. Block 2 is silent but looked at, so
  // it is written with zeros, while block 3 stays untouched.
  ShowWaves(velmora, 0b110, 0b1);
  player.Play(4096);
  EXPECT_GT(peak(waves.blocks[1]), 0.05);
  EXPECT_EQ(peak(waves.blocks[2]), 0);
  EXPECT_EQ(peak(waves.blocks[3]), -1);
  EXPECT_EQ(peak(waves.tracks[0]), 0);
}

TEST_F(Films, ASongBecomesAFilmAsLongAsItsSoundAndAlwaysTheSame) {
  Install(SongWith({MakeNote(0, 1, 60), MakeNote(1, 2, 67)}));
  for (int b = 0; b < 3; ++b) player.Turn(b, BlockParam::kVolume, 100);
  ASSERT_TRUE(Render(folder / "song.wav", false));
  ASSERT_TRUE(Render(folder / "a.mp4", true)) << velmora.GetOfflineRender()->Error();
  ASSERT_TRUE(Render(folder / "b.mp4", true));
  // Compared inside EXPECT_TRUE, so that a failure does not print two whole films.
  EXPECT_TRUE(Bytes(folder / "a.mp4") == Bytes(folder / "b.mp4"));

  std::string error;
  const auto film = VelmoraVideoMedia::CreateReader(folder / "a.mp4", error, 0, false);
  ASSERT_TRUE(film) << error;
  EXPECT_EQ(film->GetInfo().width, 1280);
  EXPECT_EQ(film->GetInfo().height, 720);
  EXPECT_EQ(film->GetInfo().frameRate, 30);
  EXPECT_NEAR(film->GetInfo().videoDuration, 2, 1e-6);

  const auto sound = LoadSampleBuffer(folder / "song.wav", KeepChannels::FirstTwo);
  const auto filmSound = LoadSampleBuffer(folder / "a.mp4", KeepChannels::FirstTwo);
  ASSERT_TRUE(sound && filmSound);
  EXPECT_NEAR(filmSound->frameCount, sound->frameCount, 1024);
  // But for how loud they are, and what the encoder takes away, they are the same.
  double both = 0, first = 0, second = 0;
  // The sum of products over the root of both energies is 1 for equal shapes whatever their
  // loudness: at half the level it is 0.5 / sqrt(1 * 0.25) = 1. A shift in time or another sound
  // would lower it.
  for (int i = 0; i < std::min(sound->frameCount, filmSound->frameCount); ++i) {
    both += sound->left[i] * filmSound->left[i];
    first += sound->left[i] * sound->left[i];
    second += filmSound->left[i] * filmSound->left[i];
  }
  EXPECT_GT(both / std::sqrt(first * second), 0.999);
}

TEST_F(Films, ALostFilmEndsTheRenderWithItsReason) {
  Install(SongWith({MakeNote(0, 1, 60)}));
  ASSERT_TRUE(WriteFile(folder / "song.mp4", "an older film"));
  PlayTone(2, 1);
  velmora.Block(2).mSample.videoPath = folder / "lost.mp4";
  EXPECT_FALSE(Render(folder / "song.mp4", true));
  // Blocks count from 0 and the message from 1, so block 2 is OSC 3. Searching backwards from
  // position 0 finds the text only at the very start.
  EXPECT_EQ(velmora.GetOfflineRender()->Error().rfind("OSC 3: ", 0), 0u)
      << velmora.GetOfflineRender()->Error();
  EXPECT_EQ(Bytes(folder / "song.mp4"), "an older film");
  // The older film is the only file left, so a failed render leaves no half-written one beside it.
  EXPECT_EQ(folder.Count(), 1);
}

TEST(FilmSize, HasTheShapeOfTheVideoSynth) {
  using Size = OfflineRender::FilmSize;
  // The longer side is 1280 and the other follows the shape, rounded down: 1280 / 3 = 426.67 gives
  // 426. A shape of 20 to 1 is held at 10 to 1, hence 128 and not 64, and a width of 0 gives 1280
  // by 720.
  const struct {
    double width, height;
    Size size;
  } cases[] = {{0, 1, {1280, 720}},     {1000, 500, {1280, 640}}, {900, 300, {1280, 426}},
               {300, 900, {426, 1280}}, {2000, 100, {1280, 128}}, {500, 500, {1280, 1280}}};
  for (const auto& c : cases) EXPECT_TRUE(Size::Of(c.width / c.height) == c.size) << c.width;
}

}  // namespace
