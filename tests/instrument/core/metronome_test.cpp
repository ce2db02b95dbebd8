#include "instrument/core/performance/metronome.h"
#include "instrument/core/song/song_desk.h"

#include <gtest/gtest.h>

#include <fstream>

#include "instrument/core/performance/tap_tempo.h"
#include "player/instrument_player.h"

namespace {

// Clicks that can be told apart: each is one frame long.
std::shared_ptr<const SampleBuffer> Impulse(float height) {
  return MakeSampleBuffer({height, 0, 0}, {}, 44100);
}

class Clicks {
 public:
  // Frames of clicks, accents as negative numbers less one.
  std::vector<int> Play(int frames, int buffer, const std::vector<double>& beats = {}) {
    std::vector<int> clicks;
    bool before = false;
    for (int at = 0; at < frames; at += buffer) {
      const int n = std::min(buffer, frames - at);
      std::vector<double> left(n), right(n);
      song.beats = beats.empty() ? nullptr : beats.data() + at;
      const int ends = engine.Process(song, left.data(), right.data(), n);
      if (ends >= 0) end = at + ends;
      for (int i = 0; i < n; ++i) {
        if (left[i] != 0 && !before) clicks.push_back(left[i] > 0.4 ? -(at + i) - 1 : at + i);
        before = left[i] != 0;
      }
    }
    return clicks;
  }

  MetronomeEngine engine{{Impulse(1), Impulse(1)}};
  MetronomeEngine::Song song;
  int end = -1;
};

using Frames = std::vector<int>;

TEST(Metronome, ABarIsCountedIn) {
  for (const int buffer : {64, 441, 1024}) {
    Clicks clicks;
    clicks.song.tempo = 100;
    clicks.song.beatsPerBar = 3;
    clicks.song.on = false;
    clicks.engine.StartCountIn();
    EXPECT_EQ(clicks.Play(100000, buffer), (Frames{-1, 26459, 52919}));
    EXPECT_EQ(clicks.end, 79379);
  }
  Clicks eighths;
  eighths.song = {.sampleRate = 48000, .beatsPerBar = 6, .beatUnit = 8, .startBeat = 3};
  eighths.engine.StartCountIn();
  EXPECT_EQ(eighths.Play(80000, 512), (Frames{-1, 11999, 23999, 35999, 47999, 59999, -71999 - 1}));
}

TEST(Metronome, ClicksFollowTheSongThroughItsLoop) {
  Clicks clicks;
  std::vector<double> beats;
  for (double beat = 3.5; beats.size() < 4000; beat += 0.001) {
    if (beat > 5.7) beat = 4.2;
    beats.push_back(beat);
  }
  std::fill_n(beats.begin(), 100, -1);
  EXPECT_EQ(clicks.Play(4000, 64, beats), (Frames{-501, 1500, 3000}));
}

// Through the whole instrument: the recording begins with the frame after the bar.
TEST(Metronome, ARecordingStartsWhenItsBarWasCountedIn) {
  InstrumentPlayer player(512, 44100);
  player.velmora->Song().SetMidiSeqTempo(100);
  player.velmora->Song().SetMidiSeqTimeSignature(3, 4);
  player.Play(512);
  player.velmora->Song().StartMidiSeqMetronomeCountIn(8);
  EXPECT_GT(player.Play(512).Peak(0, 100), 0.1);
  const SequencerState& state = player.velmora->Song().mSequencer;
  EXPECT_EQ(state.mCountInShown, 0);
  player.Play(154 * 512);
  EXPECT_EQ(state.mCountInShown, 2);
  EXPECT_FALSE(state.mSeqRecording);
  player.Play(512);  // with frame 79,379
  EXPECT_TRUE(state.mSeqRecording);
  EXPECT_FALSE(state.mCountInActive);
  EXPECT_TRUE(state.transport.IsPlaying());
  player.Play(512);
  EXPECT_NEAR(state.transport.Position(), 8 + (157 * 512 - 79380) * 100 / 60.0 / 44100, 1e-9);
  EXPECT_GT(player.Play(26460).Peak(25000, 26460), 0.1);
  player.velmora->Song().StartMidiSeqMetronomeCountIn(0);
  player.velmora->Song().CancelMidiSeqMetronomeCountIn();
  player.Play(512);
  EXPECT_EQ(state.mCountInShown, -1);
}

TEST(Metronome, WhoeverStopsOrMovesTheSongEndsTheCountIn) {
  for (const bool panics : {true, false}) {
    InstrumentPlayer player(512, 44100);
    SongDesk& song = player.velmora->Song();
    player.Play(512);
    song.StartMidiSeqMetronomeCountIn(0);
    player.Play(512 * 30);
    if (panics) {
      player.velmora->Panic();
    } else {
      song.SetMidiSequencerTransport(false, 4);
    }
    player.Play(512 * 20);
    EXPECT_EQ(player.Play(4 * 44100).Peak(), 0);
    EXPECT_FALSE(song.mSequencer.mSeqRecording || song.mSequencer.transport.IsPlaying());
  }
}

TEST(Metronome, ADamagedFileGivesWayToABuiltInClick) {
  const std::filesystem::path folder = testing::TempDir() + "metronome_test";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "m1.wav") << "RIFF\xff\xff\xff\x7fWAVEdata\xff\xff\xff\x7f";
  ASSERT_TRUE(
      WriteWav(folder / "m2.wav", WavFormat::Float32, 1, 22050, std::vector<float>(100, 0.5f).data(), 100));
  const MetronomeClicks clicks = LoadMetronomeClicks({folder / "nowhere", folder});
  std::filesystem::remove_all(folder);
  EXPECT_EQ(clicks.accent->frameCount, 3925);
  EXPECT_GT(*std::max_element(clicks.accent->left.begin(), clicks.accent->left.end()), 0.8);
  EXPECT_EQ(clicks.normal->frameCount, 100);
  EXPECT_EQ(clicks.normal->sampleRate, 22050);
}

TEST(Metronome, TapsFindTheTempo) {
  TapTempoFinder finder;
  const auto tap = [&](int ms) { return finder.Tap(TapTempoFinder::Time(std::chrono::milliseconds(ms))); };
  EXPECT_EQ(tap(0), 0);
  EXPECT_EQ(tap(400), 150);
  EXPECT_EQ(tap(900), 0);
  EXPECT_EQ(tap(1200), 150);
  EXPECT_EQ(tap(3201), 0) << "a pause starts over";
  EXPECT_EQ(tap(3701), 120);
  for (int i = 0; i < 20; ++i) tap(4000 + 100 * i);
  EXPECT_EQ(tap(6000), 600);
}

}  // namespace
