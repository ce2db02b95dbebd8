/*
 * Songs are rendered into files beside the instrument that plays on, and the files are then read
 * back and compared. Rendering installs a short song; Render starts one and waits for its end,
 * while StartAndWait, GoOn and WaitUntilDone hold one in the middle so that a test can interfere.
 * The tests ask for the right length and level, for the same bytes each time, for a live sound
 * that isn't disturbed, and for an old file that survives a render that fails.
 */
#include <gtest/gtest.h>

#include <future>

#include "instrument/core/settings.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/links/link.h"
#include "instrument/numbers/param_ids.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/temporary_folder.h"

using namespace velmora_seq;
namespace fs = std::filesystem;

namespace {

class Rendering : public SongPlayed {
 protected:
  Rendering() {
    // Eight beats at a tempo of 100 take 4.8 seconds. The cutoff moves all the while, so that a
    // render which loses the envelope or its place in the song gives other bytes.
    Project song = SongWith({MakeNote(0, 1, 60), MakeNote(2, 3, 67), MakeNote(7, 1, 72)});
    song.tracks[0].envelopes = {
        MakeEnvelope(BlockParamIndex(0, BlockParam::kCutoff), {{0, 0.2f}, {8, 0.9f}})};
    song.tempo = 100;
    Install(song);
    player.Turn(0, BlockParam::kWaveform, 2);
  }
  // Starts a render that stops after its first buffer until it is told to go on.
  void StartAndWait(const fs::path& file) { StartAndWait(file, velmora); }
  // The first call of the progress callback reports that the render has begun and then blocks it
  // until GoOn. The flag is shared, as copies of the callback must agree on whether it has been
  // called. A promise gives its future once, so a test can use this a single time, and it has to
  // call GoOn or the render never ends.
  void StartAndWait(const fs::path& file, Velmora& its) {
    its.StartOfflineRender(
        0, 8, file,
        [this, once = std::make_shared<bool>()](float) {
          if (std::exchange(*once, true)) return;
          mBegun.set_value();
          mGoOn.get_future().wait();
        },
        [this](bool complete) { mDone.set_value(complete); }, false);
    mBegun.get_future().wait();
  }
  void GoOn() { mGoOn.set_value(); }
  bool WaitUntilDone() { return mDone.get_future().get(); }

  // The callback refers to a local promise, so this waits for it before it returns. It relies on
  // the callback also coming for a render that is refused, as with an empty path.
  bool Render(const fs::path& file, float start = 0, float end = 8, bool video = false,
              bool isForSong = false) {
    std::promise<bool> done;
    velmora.StartOfflineRender(
        start, end, file, nullptr, [&](bool complete) { done.set_value(complete); }, video, isForSong);
    return done.get_future().get();
  }
  static std::string Bytes(const fs::path& file) {
    std::string bytes;
    EXPECT_TRUE(ReadFile(file, 1 << 24, bytes));
    return bytes;
  }

  const TemporaryFolder folder;

 private:
  std::promise<void> mBegun, mGoOn;
  std::promise<bool> mDone;
};

// Rows that are loud together are turned down by "Master Vol", which the track goes through again.
TEST_F(Rendering, WhatATrackWillPlayKeepsItsLevelHoweverLoudItIs) {
  std::vector<Note> chord;
  for (const int key : {48, 52, 55, 60, 64, 67}) chord.push_back(MakeNote(0, 2, key));
  Project song = SongWith(chord);
  song.tracks[1].items = song.tracks[0].items;
  Install(song);
  for (const int block : {0, 1}) {
    player.Turn(block, BlockParam::kOscOn, 1);
    player.Turn(block, BlockParam::kWaveform, 2);
    player.Turn(block, BlockParam::kVolume,
                velmora.GetParam(BlockParamIndex(0, BlockParam::kVolume))->Value());
  }
  Start();
  // The live peak, taken before "Master Vol" is turned down, is what the track has to reproduce.
  const double peak = player.Play(48000).Peak();
  Stop();
  ASSERT_GT(peak, 2.5);
  player.Turn(GlobalParam::kMasterVolume, 0.2);
  ASSERT_TRUE(Render(folder / "loud.wav", 0, 2, false, true));
  const auto sound = LoadSampleBuffer(folder / "loud.wav", KeepChannels::FirstTwo);
  ASSERT_TRUE(sound);
  float loudest = 0;
  for (const auto* side : {&sound->left, &sound->right})
    for (const float sample : *side) loudest = std::max(loudest, std::fabs(sample));
  const float gain = velmora.GetOfflineRender()->Gain();
  EXPECT_GE(gain, 0.5f) << "a track raises it again, at most to the double";
  // Divided by its gain, the file is as loud as the song was at the old setting, so the 0.2 isn't
  // in it. With a peak of 2.5 and a gain of 0.5 the file holds 1.25, so samples beyond 1 have to
  // survive in it.
  EXPECT_NEAR(loudest / gain, peak, 0.02);
}

TEST_F(Rendering, TheFileHoldsExactlyTheRangeAsLoudAsCanBeAndAlwaysTheSame) {
  player.Turn(0, BlockParam::Lfo(0, BlockParam::kLfoWave), 9);  // random
  ASSERT_TRUE(velmora.SetLink(LinkSource::Lfo(0, 0), BlockParamIndex(0, BlockParam::kPan), 0.3));
  ASSERT_TRUE(Render(folder / "a.wav"));
  const auto sound = LoadSampleBuffer(folder / "a.wav", KeepChannels::FirstTwo);
  ASSERT_TRUE(sound);
  // 8 beats * 0.6 s * 48000.
  EXPECT_EQ(sound->frameCount, 230400);
  const auto peak = [](const std::vector<float>& side) {
    return std::fabs(*std::max_element(side.begin(), side.end(),
                                       [](float a, float b) { return std::fabs(a) < std::fabs(b); }));
  };
  EXPECT_NEAR(std::max(peak(sound->left), peak(sound->right)), 1, 1e-4);

  // Neither notes played before, nor a restart, nor buffers of another size may show in the second
  // file, although a random wave moves the panning.
  player.Press(50);
  player.Play(10000);
  player.Restart(48000, 100);
  ASSERT_TRUE(Render(folder / "b.wav"));
  EXPECT_EQ(Bytes(folder / "a.wav"), Bytes(folder / "b.wav"));
  ASSERT_TRUE(Render(folder / "short.wav", 3, 2));
  // An end before the start becomes the shortest range: 0.001 beats are 0.0006 s or 28.8 frames,
  // rounded to 29.
  EXPECT_EQ(fs::file_size(folder / "short.wav"), 44u + 4 * 29);  // 0.001 beats
}

// Each stem as loud as it is in the song; only the whole song is raised.
TEST_F(Rendering, StemsAddUpToTheSong) {
  Project song;
  for (int b = 0; b < kNumBlocks; ++b) {
    song.tracks[b].items = {MakeItem(0, 8, {MakeNote(0.5f * b, 3, 40 + 5 * b)})};
    player.Turn(b, BlockParam::kOscOn, 1);
    player.Turn(b, BlockParam::kVolume, 5 + 3 * b);
  }
  Install(song);
  const auto render = [&](const char* name) {
    EXPECT_TRUE(Render(folder / name, 0, 8));
    return LoadSampleBuffer(folder / name, KeepChannels::FirstTwo);
  };
  const auto mix = render("mix.wav");
  // Read before the next render, whose gain takes its place.
  const float gain = velmora.GetOfflineRender()->Gain();
  EXPECT_GT(gain, 1);
  std::vector<double> sum(mix->left.size());
  for (int b = 0; b < kNumBlocks; ++b) {
    player.Turn(b, BlockParam::kSolo, 1);
    // A buffer is played after each turn of the switch, so that it has reached the sound before
    // the render begins.
    player.Play(512);
    const auto stem = render("stem.wav");
    EXPECT_EQ(velmora.GetOfflineRender()->Gain(), 1);
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += stem->left[i];
    player.Turn(b, BlockParam::kSolo, 0);
    player.Play(512);
  }
  double together = 0, added = 0;
  for (size_t i = 0; i < sum.size(); ++i) {
    together += std::pow(mix->left[i] / gain, 2);
    added += std::pow(sum[i], 2);
  }
  // The energies are compared, not the samples. A tenth of a decibel is about 2.3 percent.
  EXPECT_NEAR(10 * std::log10(added / together), 0, 0.1);
}

// The vocoder of a block waits for a voice; without a microphone it would let the block through.
TEST_F(Rendering, AMicrophoneThatNobodySingsIntoIsSilentInItToo) {
  player.ConnectInput([](int64_t) { return 0.0; });
  velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = true; });
  player.Turn(0, BlockParam::kVocoder, 1);
  // The instrument plays a buffer with the input first. The render has to take over from it
  // whether there is a microphone.
  player.Play(512);
  ASSERT_TRUE(Render(folder / "heard.wav"));
  const auto heard = LoadSampleBuffer(folder / "heard.wav", KeepChannels::FirstTwo);
  EXPECT_LT(*std::max_element(heard->left.begin(), heard->left.end()), 1e-3);
  player.ConnectInput(nullptr);
  player.Play(512);
  ASSERT_TRUE(Render(folder / "alone.wav"));
  const auto alone = LoadSampleBuffer(folder / "alone.wav", KeepChannels::FirstTwo);
  EXPECT_GT(*std::max_element(alone->left.begin(), alone->left.end()), 0.1);
}

TEST_F(Rendering, AWholeSongRingsOutAndALoopEndsOnItsBar) {
  Project song = SongWith({MakeNote(0, 0.5f, 60), MakeNote(3, 1, 60)});
  song.length = 4;  // two seconds
  const auto render = [&](double release) {
    player.Turn(0, BlockParam::kRelease, release);
    EXPECT_TRUE(Render(folder / "song.wav", 0, 4));
    return LoadSampleBuffer(folder / "song.wav", KeepChannels::FirstTwo);
  };
  const auto loudest = [](const SampleBuffer& sound, double from, double to) {
    float most = 0;
    // The end is cut to the length of the sound, so a range may reach past it.
    for (auto i = static_cast<size_t>(from * 48000); i < std::min(sound.left.size(), size_t(to * 48000)); ++i)
      most = std::max(most, std::fabs(sound.left[i]));
    return most;
  };
  Install(song);
  const auto ended = render(1000);
  EXPECT_GT(ended->frameCount, 2.5 * 48000);
  EXPECT_LT(ended->frameCount, 11 * 48000);
  EXPECT_GT(loudest(*ended, 2, 2.1), 0.1);
  EXPECT_LT(loudest(*ended, 2.1, 12), loudest(*ended, 1.8, 2)) << "nothing begins anew";
  EXPECT_LT(loudest(*ended, ended->frameCount / 48000.0 - 0.01, 12), 0.001);

  const auto endless = render(30000);
  // The two seconds of the song and ten for its end. A release of 30 seconds is still loud then,
  // so it is faded out instead of cut.
  EXPECT_NEAR(endless->frameCount, 12 * 48000, 4800) << "ten seconds are enough";
  EXPECT_LT(loudest(*endless, 11.9, 12), 0.2 * loudest(*endless, 10.9, 11)) << "it fades";

  song.loopEnd = 4;
  Install(song);
  // With a loop the file ends on the beat, however long the release is.
  EXPECT_EQ(render(1000)->frameCount, 2 * 48000);
}

// It came a hair early.
TEST_F(Rendering, ALoopIsWrittenWithoutTheFirstNoteOfTheNextBar) {
  PlayShortNotes();
  // The second note begins 0.05 beats, 1200 frames, before the end. It counts as the next bar's
  // first note and is left out.
  Project song = SongWith({MakeNote(0, 1, 60), MakeNote(3.95f, 1, 60)});
  song.loopEnd = 4;
  Install(song);
  ASSERT_TRUE(Render(folder / "loop.wav", 0, 4));
  const auto sound = LoadSampleBuffer(folder / "loop.wav", KeepChannels::FirstTwo);
  ASSERT_EQ(sound->frameCount, 4 * 24000);
  // The first note ends at beat 1, so from beat 2 on there would be nothing to hear but the early
  // one.
  for (int i = 48000; i < sound->frameCount; ++i) ASSERT_LT(std::fabs(sound->left[i]), 0.001) << i;
}

TEST_F(Rendering, ASongSoundsTheSameAfterARestart) {
  ASSERT_TRUE(Render(folder / "before.wav"));
  iplug::IByteChunk sound;
  ASSERT_TRUE(velmora.SerializeState(sound));
  // A fresh instrument that gets nothing but the saved state has to give the same bytes.
  InstrumentPlayer restarted;
  ASSERT_GT(restarted.velmora->UnserializeState(sound, 0), 0);
  std::promise<bool> done;
  restarted.velmora->StartOfflineRender(
      0, 8, folder / "after.wav", nullptr, [&](bool complete) { done.set_value(complete); }, false);
  ASSERT_TRUE(done.get_future().get());
  EXPECT_EQ(Bytes(folder / "before.wav"), Bytes(folder / "after.wav"));
}

TEST_F(Rendering, NobodyHearsARenderAndNothingThatIsDoneMeanwhileGetsIntoTheFile) {
  ASSERT_TRUE(Render(folder / "undisturbed.wav"));
  iplug::IByteChunk song;
  ASSERT_TRUE(velmora.SerializeState(song));
  // Plays the same thing twice, once with a render that is held midway. What is heard is collected
  // before the song is changed below, so the two runs can be compared sample by sample.
  const auto playOn = [&](bool renders) {
    InstrumentPlayer other{512, 48000};
    Velmora& its = *other.velmora;
    EXPECT_GT(its.UnserializeState(song, 0), 0);
    its.Song().SetMidiSequencerTransport(true, 2);
    other.Press(50, 1000);
    std::vector<double> heard = other.Play(24000).left;
    if (renders) StartAndWait(folder / "disturbed.wav", its);
    other.Release(50, other.now);
    other.Press(90, other.now);
    const std::vector<double> end = other.Play(24000).left;
    heard.insert(heard.end(), end.begin(), end.end());
    EXPECT_TRUE(its.Song().mSequencer.transport.Now().playing);
    if (!renders) return heard;
    // A second render while the first one runs is turned away without a word: its callback would
    // fail the test, and its file would be counted at the end.
    its.StartOfflineRender(
        0, 1, folder / "second.wav", nullptr, [](bool) { FAIL(); }, false);
    // The volume and the notes are taken away while the render stands still. It has to go on with
    // the song it began with.
    other.Turn(0, BlockParam::kVolume, 0);
    its.Song().UpdateMidiSequencerProject(SongWith({}), 0);
    GoOn();
    EXPECT_TRUE(WaitUntilDone());
    return heard;
  };
  EXPECT_TRUE(playOn(true) == playOn(false));
  EXPECT_EQ(Bytes(folder / "disturbed.wav"), Bytes(folder / "undisturbed.wav"));
  EXPECT_EQ(folder.Count(), 2);
}

TEST_F(Rendering, ARenderThatEndsEarlyOrCannotBeWrittenLeavesTheFileAsItWas) {
  const fs::path file = folder / "song.wav";
  ASSERT_TRUE(WriteFile(file, "an older song"));
  const auto cancels = [&](const std::function<void()>& cancel) {
    SCOPED_TRACE("");
    StartAndWait(file);
    // Let go before the cancel, which may wait for the render: one still held in its callback
    // could not end.
    GoOn();
    cancel();
    EXPECT_FALSE(WaitUntilDone());
    EXPECT_FALSE(velmora.GetOfflineRender()->IsRunning());
  };
  cancels([&] { velmora.CancelOfflineRender(true); });
  EXPECT_FALSE(Render("", 0, 8));
  EXPECT_NE(velmora.GetOfflineRender()->Error(), "");
  EXPECT_FALSE(Render("/proc/song.wav", 0, 100000));
  EXPECT_NE(velmora.GetOfflineRender()->Error(), "");
  // A million beats at this tempo are 600,000 seconds, about 115 GB, while the sizes in a WAV have
  // 32 bits.
  EXPECT_FALSE(Render(file, 0, 1e6));  // more than a WAV can hold
  EXPECT_EQ(Bytes(file), "an older song");
  // No half-written file may lie beside the old one either.
  EXPECT_EQ(folder.Count(), 1);
}

// Each of them replaces or ends the sound.
TEST_F(Rendering, PanicAndAnotherSoundCancelIt) {
  StartAndWait(folder / "song.wav");
  GoOn();
  velmora.Panic();
  EXPECT_FALSE(velmora.GetOfflineRender()->IsRunning());
  // The result isn't asked for, as eight beats may be done before the cancel comes. The wait makes
  // sure that the callback has run before the promises it uses are gone.
  WaitUntilDone();
  // 50000 beats are more than eight hours of sound, so it is still running when the reset comes.
  // Both callbacks may be left out.
  velmora.StartOfflineRender(0, 50000, folder / "long.wav", nullptr, nullptr, false);
  velmora.ResetToDefaults();
  EXPECT_FALSE(velmora.GetOfflineRender()->IsRunning());
  EXPECT_FALSE(fs::exists(folder / "long.wav"));
}

}  // namespace
