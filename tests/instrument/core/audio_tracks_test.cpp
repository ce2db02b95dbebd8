/*
 * Renders songs whose audio clips hold a known sine tone and judges the result sample by sample.
 * The fixture writes each tone to a WAV file, has the instrument load it and puts it into a clip;
 * a test then installs the song, starts the transport and plays a number of frames. Peaks over a
 * range show when a clip sounds and how loud, the frequency shows whether it was resampled, and
 * the largest step between two frames gives away a click. Tests that start again from the same
 * position stop first and play a little, so that nothing of the last run is left.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/numbers/param_ids.h"
#include "support/temporary_folder.h"

using velmora_seq::AudioTrack;
using velmora_seq::MakeClip;
using velmora_seq::MakeEnvelope;
using velmora_seq::Project;

namespace {

// Frames of a beat at 120 beats a minute and 48 kHz: 48000 * 60 / 120.
constexpr int kBeat = 24000;

class AudioTracks : public SongPlayed {
 protected:
  // A tone of 1 kHz, half as loud as can be; mono.
  std::string Tone(double seconds, double hz = 1000) {
    std::vector<float> samples(static_cast<size_t>(seconds * 48000));
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * hz * i / 48000));
    // The counter gives each tone a file of its own, so a test can use several.
    const auto path = mFolder / (std::to_string(mFiles++) + ".wav");
    EXPECT_TRUE(WriteWav(path, WavFormat::Float32, 1, 48000, samples.data(), samples.size()));
    // Loaded here, before a song refers to it, so the clip has its sample when playback starts.
    EXPECT_TRUE(velmora.Song().GetAudioTrackSampleBuffer(path.string()));
    return path.string();
  }
  static Project SongWithClips(std::vector<velmora_seq::Item> clips) {
    Project song;
    // Lands at index 1, behind the track a Project starts with; tests that reach for the clips'
    // track use that index.
    song.audioTracks.push_back(AudioTrack{.name = "Audio", .items = std::move(clips)});
    return song;
  }
  // Takes the instrument as an argument because a test that compares two of them has to set up
  // both alike.
  static void KeepDC(Velmora& velmora) {
    velmora.ChangeSettings([](Settings& settings) { settings.enableDCBlocker = false; });
  }
  void SetUp() override { KeepDC(velmora); }

  TemporaryFolder mFolder;
  int mFiles = 0;
};

// The largest step from one frame to the next. A click is much larger than those of the tone.
double LargestStep(const Sound& sound, int64_t from, int64_t to) {
  // Looks at the left channel alone. The first pair is from and from + 1, so the step into the
  // range isn't measured.
  double largest = 0;
  for (int64_t i = from + 1; i < to; ++i)
    largest = std::max(largest, std::fabs(sound.left[i] - sound.left[i - 1]));
  return largest;
}
constexpr double kSilence = 1e-4;  // the lowest DC blocker swings out for a while
// A sine is steepest where it crosses zero: amplitude times the angle per frame, here about 0.065.
// A hard cut at the top of the wave would be a step of 0.5, more than seven times that.
constexpr double kToneStep = 0.5 * 2 * std::numbers::pi * 1000 / 48000;

TEST_F(AudioTracks, AClipPlaysOnItsFramesAndInEachPassOfALoop) {
  Project song = SongWithClips({MakeClip(0.5f, 0.5f, Tone(4))});
  // The loop is 2 beats long and 4 are played, which makes two passes, the second from frame
  // 48000.
  song.loopEnd = 2;
  Install(song);
  Start();
  const Sound sound = player.Play(4 * kBeat);
  for (const int pass : {0, 2 * kBeat}) {
    // The clip begins on frame 12000, which may be part of the silent range because a sine starts
    // at zero.
    EXPECT_LT(sound.Peak(pass + 200, pass + kBeat / 2 + 1), kSilence);
    // At 48 frames a wave, the first peak comes after a quarter of it, 12 frames.
    EXPECT_NEAR(sound.left[pass + kBeat / 2 + 12], 0.5, 0.01);  // the tone's first peak
    EXPECT_NEAR(sound.Peak(pass + kBeat / 2, pass + kBeat), 0.5, 0.01);
    EXPECT_LT(sound.Peak(pass + kBeat + 200, pass + 2 * kBeat), kSilence);
  }
  EXPECT_LT(LargestStep(sound, 0, 4 * kBeat), 1.1 * kToneStep);
}

// Cut at the top of a wave, at either end.
TEST_F(AudioTracks, AClipThatIsCutOutOfItsSampleDoesntClick) {
  const std::string tone = Tone(4);
  for (const bool reverse : {false, true}) {
    for (const bool resample : {true, false}) {
      auto clip = MakeClip(1, 1.00001f, tone);
      // The 12 frames are a quarter wave, so the clip starts at full height. A beat is 500 whole
      // waves, so it ends there as well.
      clip.sourceOffset = 1 + 12.f / kBeat;
      clip.reverse = reverse;
      clip.resample = resample;
      Install(SongWithClips({clip}));
      Start();
      const Sound sound = player.Play(3 * kBeat);
      EXPECT_LT(LargestStep(sound, 0, 3 * kBeat), 1.3 * kToneStep) << reverse << resample;
      // The fade at the start has to be over within 32 frames, or the attack of a sample would
      // suffer.
      EXPECT_NEAR(sound.Peak(kBeat + 32, kBeat + 100), 0.5, 0.01) << "at once";
      EXPECT_LT(sound.Peak(2 * kBeat + 1, 3 * kBeat), 0.02) << "nothing of what follows in the sample";
      Stop();
      player.Play(1000);
    }
  }
}

TEST_F(AudioTracks, ACutClipAndAnEditArentHeard) {
  const std::string tone = Tone(4);
  Install(SongWithClips({MakeClip(0, 4, tone)}));
  Start();
  const std::vector<double> whole = player.Play(3 * kBeat).left;
  auto second = MakeClip(1.3f, 2.7f, tone);
  // Equal to the start of the clip, so the second one goes on in the sample just where the first
  // stops.
  second.sourceOffset = 1.3f;
  Install(SongWithClips({MakeClip(0, 1.3f, tone), second}));
  Stop();
  player.Play(1000);
  Start();
  // Two beats take in the cut at 1.3; the third beat follows after the clips are joined, and
  // together they are as long as the whole.
  Sound cut = player.Play(2 * kBeat);
  Install(SongWithClips({MakeClip(0, 4, tone)}));  // joined again while it sounds
  const Sound rest = player.Play(kBeat);
  cut.left.insert(cut.left.end(), rest.left.begin(), rest.left.end());
  for (size_t i = 0; i < whole.size(); ++i) ASSERT_NEAR(cut.left[i], whole[i], 0.01) << i;
}

TEST_F(AudioTracks, AClipThatIsSlidWhileItSoundsIsNeverLouder) {
  const std::string tone = Tone(4);
  Install(SongWithClips({MakeClip(0, 4, tone)}));
  Start();
  player.Play(kBeat);
  auto slid = MakeClip(0, 4, tone);
  // Half a beat is 12000 frames or 250 waves. Old and new position are in phase, so fades that add
  // up to more than one would show as a higher peak.
  slid.sourceOffset = 0.5f;  // by whole waves
  Install(SongWithClips({slid}));
  const Sound sound = player.Play(2000);
  // Each range is one wave long and so holds a full peak, which also catches a dip.
  for (int at = 0; at < 1900; at += 48) EXPECT_NEAR(sound.Peak(at, at + 48), 0.5, 0.02) << at;
}

TEST_F(AudioTracks, TwoClipsInStepKeepTheLevelThroughTheirCrossfade) {
  const std::string tone = Tone(8);
  auto second = MakeClip(1, 3, tone);
  // Both clips play the same part of the sample between beats 1 and 2. Equal signals need fades
  // that add up to one; fades of equal power would reach about 0.71 in the middle instead of 0.5.
  second.sourceOffset = 1;
  Install(SongWithClips({MakeClip(0, 2, tone), second}));
  Start();
  const Sound sound = player.Play(4 * kBeat);
  for (int at = 100; at < 4 * kBeat - 1000; at += 1000)
    EXPECT_NEAR(sound.Peak(at, at + 1000), 0.5, 0.01) << at;
}

TEST_F(AudioTracks, ClipsStayOnTheBeatWhenTheTempoChanges) {
  auto stretched = MakeClip(2, 1, Tone(4));
  stretched.resample = false;
  Install(SongWithClips({MakeClip(0, 1, Tone(4)), stretched}));
  for (const double tempo : {120.0, 150.0}) {
    Start();
    velmora.Song().SetMidiSeqTempo(tempo);
    // 24000 frames at 120 beats a minute and 19200 at 150.
    const auto beat = static_cast<int64_t>(48000 * 60 / tempo);
    const Sound sound = player.Play(4 * beat);
    // A resampled clip runs faster with the tempo and rises with it, to 1250 Hz at 150.
    EXPECT_NEAR(sound.Frequency(1000, beat - 1000), 1000 * tempo / 120, 1);
    EXPECT_LT(sound.Peak(beat + 300, 2 * beat), kSilence);
    EXPECT_GT(sound.Peak(2 * beat, 2 * beat + 100), 0.3);
    EXPECT_NEAR(sound.Frequency(2 * beat + 1000, 3 * beat - 1000), 1000, 3);  // keeps its pitch
    EXPECT_LT(sound.Peak(3 * beat + 300, 4 * beat), kSilence);
  }
  // In the middle of a clip, too.
  Start();
  player.Play(5000);
  velmora.Song().SetMidiSeqTempo(100);
  const Sound sound = player.Play(5000);
  // At 100 beats a minute the tone falls to about 833 Hz, with steps below kToneStep, so the limit
  // leaves little room for a jump at the change.
  EXPECT_LT(LargestStep(sound, 0, 5000), 1.2 * kToneStep);
}

TEST_F(AudioTracks, UndoingAnOlderEditLeavesTheTempoAndTheClips) {
  const Project before = SongWithClips({MakeClip(1, 1, Tone(4))});
  Project after = before;
  after.tracks[0].items = {velmora_seq::MakeItem(0, 4, {velmora_seq::MakeNote(2, 1, 60)})};
  Install(after);
  velmora.RecordMidiSequencerHistory(before, after, false);
  // Set after the history entry was recorded, so undoing that entry must take the notes back and
  // leave the tempo.
  velmora.Song().SetMidiSeqTempo(150);
  ASSERT_TRUE(velmora.UndoParamChange());
  EXPECT_EQ(velmora.Song().GetMidiSeqTempo(), 150);
  EXPECT_TRUE(velmora.Song().GetMidiSequencerProject().tracks[0].items.empty());
  Start();
  constexpr int kQuickBeat = 19200;
  const Sound sound = player.Play(4 * kQuickBeat);
  EXPECT_EQ(sound.Peak(0, kQuickBeat), 0);
  EXPECT_NEAR(sound.Frequency(kQuickBeat + 1000, 2 * kQuickBeat - 1000), 1250, 1);
  // This range also holds beat 2, where the undone note would have sounded.
  EXPECT_LT(sound.Peak(2 * kQuickBeat + 300, 4 * kQuickBeat), kSilence);
}

TEST_F(AudioTracks, FadersAndSwitchesOfATrackActAtOnceWithoutAClick) {
  Install(SongWithClips({MakeClip(0, 16, Tone(8))}));
  Start();
  player.Play(kBeat);
  // Measures the step from the first frame but the peak from frame 1000, after the change has had
  // time to fade in. The changes add up: the volume of 0.5 halves the tone to 0.25 in all later
  // calls.
  const auto after = [&](const std::function<void()>& change) {
    change();
    const Sound sound = player.Play(4800);
    EXPECT_LT(LargestStep(sound, 0, 4800), 1.2 * kToneStep);
    return sound.Peak(1000, 4800);
  };
  EXPECT_NEAR(after([&] { velmora.Song().SetAudioTrackVolume(1, 0.5f); }), 0.25, 0.01);
  EXPECT_LT(after([&] { velmora.Song().SetAudioTrackMute(1, true); }), kSilence);
  EXPECT_NEAR(after([&] { velmora.Song().SetAudioTrackMute(1, false); }), 0.25, 0.01);
  // Solo on another audio track silences this one until it is soloed too.
  EXPECT_LT(after([&] { velmora.Song().SetAudioTrackSolo(0, true); }), kSilence);
  EXPECT_NEAR(after([&] { velmora.Song().SetAudioTrackSolo(1, true); }), 0.25, 0.01);
  EXPECT_LT(after([&] { Stop(); }), kSilence);
  EXPECT_EQ(velmora.Song().GetMidiSequencerProject().audioTracks[1].gain, 0.5f);
}

TEST_F(AudioTracks, VolumeAndPanFollowTheirEnvelopes) {
  Project song = SongWithClips({MakeClip(0, 16, Tone(8))});
  song.audioTracks[1].envelopes = {MakeEnvelope(velmora_seq::kTargetVolume, {{0, 0.25f}}),
                                   MakeEnvelope(velmora_seq::kTargetPan, {{0, 0.0f}, {2, 1.0f}})};
  Install(song);
  Start(1.5);
  const Sound sound = player.Play(4800);  // up to beat 1.7
  EXPECT_NEAR(*std::max_element(sound.right.end() - 100, sound.right.end()), 0.25, 0.01);
  // At beat 1.7 the pan is 0.85. The right side keeps the full 0.25 while the left falls to 2 * (1
  // - 0.85) = 0.3 of it.
  EXPECT_NEAR(*std::max_element(sound.left.end() - 100, sound.left.end()), 0.25 * 0.3, 0.01);
}

TEST_F(AudioTracks, ClipsForTheSidechainAreHeardOnlyThroughTheBlocks) {
  Project song = SongWith({velmora_seq::MakeNote(0, 16, 69)});
  song.audioTracks[0].items = {MakeClip(1, 16, Tone(8, 2000))};
  Install(song);
  Start();
  player.Play(12000);
  const Sound plain = player.Play(2 * kBeat);
  // The clip enters at frame 12000 of this sound. An equal peak before and after shows that it
  // doesn't reach the output by itself.
  EXPECT_NEAR(plain.Peak(0, 10000), plain.Peak(kBeat, 2 * kBeat), 0.001);
  player.Turn(0, BlockParam::kSidechainAM, 1);
  player.Play(4800);
  EXPECT_GT(player.Play(kBeat).Peak(), 1.2 * plain.Peak());

  player.Turn(0, BlockParam::kSolo, 1);
  EXPECT_GT(player.Play(kBeat).Peak(4800, kBeat), 1.2 * plain.Peak())
      << "a block that is heard alone still hears them";
}

TEST_F(AudioTracks, ASavedSongSoundsTheSameInANewInstrument) {
  auto stretched = MakeClip(0.5f, 3, Tone(4));
  stretched.resample = false;
  stretched.rate = 0.8f;
  Project song = SongWithClips({stretched});
  song.loopStart = 1;
  song.loopEnd = 3;
  for (int b = 0; b < 3; ++b) {
    player.Turn(b, BlockParam::kOscOn, 1);
    song.tracks[b].items = {velmora_seq::MakeItem(0, 8, {velmora_seq::MakeNote(0.7f * b, 1.5f, 50 + 5 * b)})};
  }
  song.tracks[1].envelopes = {MakeEnvelope(BlockParamIndex(1, BlockParam::kCutoff), {{0, 0.2f}, {3, 0.9f}})};
  Install(song);
  iplug::IByteChunk saved;
  ASSERT_TRUE(velmora.SerializeState(saved));

  InstrumentPlayer fresh;
  KeepDC(*fresh.velmora);
  // The returned position equals the size when the whole chunk has been read.
  EXPECT_EQ(fresh.velmora->UnserializeState(saved, 0), saved.Size());
  fresh.velmora->Song().GetAudioTrackSampleBuffer(stretched.samplePath);
  Start();
  fresh.velmora->Song().SetMidiSequencerTransport(true, 0);
  const Sound sound = player.Play(5 * kBeat);
  // Without this, two silent instruments would pass the comparison below.
  EXPECT_GT(sound.Peak(), 0.3);
  // Compared without tolerance, so both instruments need the same settings and the same start.
  EXPECT_EQ(fresh.Play(5 * kBeat).left, sound.left);
}

TEST_F(AudioTracks, AMissingFileIsSilent) {
  Install(SongWithClips({MakeClip(0, 16, "/nowhere/hit.wav")}));
  EXPECT_FALSE(velmora.Song().GetAudioTrackSampleBuffer("/nowhere/hit.wav"));
  Start();
  EXPECT_EQ(player.Play(kBeat).Peak(), 0);
}

}  // namespace
