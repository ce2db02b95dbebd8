/*
 * Plays songs through an instrument and checks what is heard, which notes the blocks hold and
 * where knobs and wheels stand. A test builds a Project, installs it, starts the transport and
 * renders with Play; what a song, a key or a wheel does is looked for after the Play that follows
 * it. Song events are placed in beats and those of a hand in frames from player.now, so many
 * expected numbers are beats turned into frames. The tests share the rule that song and hand each
 * keep their own claim on a note, knob or wheel, and that the end of one leaves the other's in
 * force.
 */
#include <gtest/gtest.h>

#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/sequencer_input.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/numbers/param_ids.h"
#include "support/dsp/sync_steps.h"

using velmora_seq::MakeEnvelope;
using velmora_seq::MakeItem;
using velmora_seq::MakeNote;
using velmora_seq::Note;
using velmora_seq::Project;

namespace {

// Silence gives the length of the sound, not -1, so a test that expects a certain frame fails on
// it too.
int64_t FirstSound(const Sound& sound) {
  return std::find_if(sound.left.begin(), sound.left.end(), [](double x) { return x != 0; }) -
         sound.left.begin();
}

TEST_F(SongPlayed, ANoteStartsOnItsFrameWhateverTheBuffer) {
  for (const int buffer : {37, 512, 4096}) {
    InstrumentPlayer other(buffer, 44100);
    Project song = SongWith({MakeNote(1, 1, 60)});
    song.tempo = 100;
    ASSERT_NE(other.velmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
    EXPECT_EQ(other.velmora->Song().GetMidiSeqTempo(), 100);
    other.velmora->Song().SetMidiSequencerTransport(true, 0);
    EXPECT_TRUE(other.velmora->Song().mSequencer.transport.IsPlaying());  // seen before the next buffer
    // At tempo 100 a beat lasts 0.6 s, and 0.6 * 44100 is 26460. That is a multiple of none of the
    // three buffer sizes, so the note has to start inside a buffer.
    EXPECT_NEAR(FirstSound(other.Play(30000)), 26460, 2) << buffer;
  }
}

// Beats 1 to 3 are looped; one note spans each end.
TEST_F(SongPlayed, NotesThatSpanTheEndsOfALoopSoundFromAndUntilThere) {
  PlayShortNotes();
  Project song = SongWith({MakeNote(0.5f, 1, 60), MakeNote(2.5f, 1, 72)});
  song.loopStart = 1;
  song.loopEnd = 3;
  Install(song);
  Start(1);
  const Sound sound = player.Play(3 * 48000);
  // A pass is two beats, 48,000 frames. The first note sounds from beat 1 to 1.5, up to frame
  // 12,000, and the second from beat 2.5 to 3, from frame 36,000 on. The limits leave some room
  // around the silence between them.
  for (int64_t pass = 0; pass < 3 * 48000; pass += 48000) {
    EXPECT_GT(sound.Peak(pass, pass + 200), 0.01) << pass;
    EXPECT_LT(sound.Peak(pass + 14000, pass + 36000), 1e-4) << pass;
    EXPECT_NEAR(sound.Frequency(pass + 1000, pass + 11000), 261.63, 0.5);
    EXPECT_NEAR(sound.Frequency(pass + 37000, pass + 47900), 523.25, 0.5);
  }
  // Starting at 2.75 lands inside the second note, which has to be taken up though its beginning
  // at 2.5 was skipped.
  Start(2.75);
  player.Play(1000);
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[72]);
  Stop();
  player.Play(1000);
  EXPECT_TRUE(velmora.Block(0).HeldNotes().none());
  EXPECT_LT(player.Play(24000).Peak(2000, 24000), 1e-5);
}

TEST_F(SongPlayed, EachStrokeIsHeardThoughAnotherNoteHoldsItsKey) {
  PlayShortNotes();
  // With a short decay and no sustain a held note falls silent by itself, so a peak proves a new
  // stroke.
  player.Turn(0, BlockParam::kDecay, 20);
  player.Turn(0, BlockParam::kSustain, 0);
  Install(
      SongWith({MakeNote(0, 4, 60), MakeNote(1, 0.5f, 60), MakeNote(2, 0.5f, 60), MakeNote(2.25f, 4, 60)}));
  Start();
  const Sound sound = player.Play(4 * 24000);
  for (const double beat : {0.0, 1.0, 2.0, 2.25}) {
    const auto frame = static_cast<int64_t>(beat * 24000);
    EXPECT_GT(sound.Peak(frame, frame + 1000), 0.05) << beat;
    // The strokes at beats 2 and 2.25 are 6,000 frames apart, so this window ends just before the
    // second of them.
    EXPECT_LT(sound.Peak(frame + 5000, frame + 5900), 0.01) << beat;
  }
}

TEST_F(SongPlayed, AnEditIsNotHeardWhereNothingChanged) {
  // Renders the same song in an instrument of its own, with or without an edit on the way, so that
  // the two results can be compared sample by sample.
  const auto play = [](bool edit) {
    InstrumentPlayer other;
    Project song = SongWith({MakeNote(0, 4, 57)});
    other.velmora->Song().UpdateMidiSequencerProject(song, 0);
    other.velmora->Song().SetMidiSequencerTransport(true, 0);
    Sound sound = other.Play(10000);
    if (edit) {
      uint64_t generation;
      song = other.velmora->Song().GetMidiSequencerProject(&generation);
      // The edit adds a note at beat 8, away from the one that is sounding, which must go on
      // without a new attack or a gap.
      song.tracks[0].items[0].notes.push_back(MakeNote(8, 1, 60));
      // An update is taken if the generation is still that of the stored song, and returns a
      // higher one. A copy with an old generation gets 0 and changes nothing, so the length below
      // is still 16. Install passes 0, which is accepted over a song that is already there.
      EXPECT_GT(other.velmora->Song().UpdateMidiSequencerProject(song, generation), generation);
      song.length = 8;
      EXPECT_EQ(other.velmora->Song().UpdateMidiSequencerProject(song, generation), 0u);  // an old copy
      EXPECT_EQ(other.velmora->Song().GetMidiSequencerProject().length, 16);
    }
    const Sound rest = other.Play(30000);
    sound.left.insert(sound.left.end(), rest.left.begin(), rest.left.end());
    return sound.left;
  };
  EXPECT_EQ(play(true), play(false));
}

TEST_F(SongPlayed, ALongerSongPlaysOn) {
  PlayShortNotes();
  Install(SongWith({MakeNote(0, 1, 60)}));
  Start(15);
  player.Play(12000);
  Project song = velmora.Song().GetMidiSequencerProject();
  // The song stands at 15.5 here, half a beat before its old end. The next 36,000 frames are 1.5
  // beats and lead to 17; a jump back to the start would sound the note at beat 0.
  song.length = 32;
  Install(song);
  EXPECT_EQ(player.Play(36000).Peak(), 0);
  EXPECT_NEAR(velmora.Song().mSequencer.transport.Position(), 17, 0.01);
}

// What the song switches comes before the keys of the same buffer, so it takes nothing from them.
TEST_F(SongPlayed, KeysSoundWhateverTheSongSwitches) {
  velmora_seq::Project song;
  const int legato = BlockParamIndex(0, BlockParam::kLegato), arp = BlockParamIndex(0, BlockParam::kArpOn);
  std::vector<velmora_seq::AutomationPoint> there, back;
  // Lines between points are straight, so each envelope crosses the middle again and again, one
  // every 0.05 beats and the other every 0.07. The switches thus change at ever new places within
  // the buffers.
  for (int i = 0; i < 100; ++i) {
    there.push_back({static_cast<float>(i) * 0.05f, static_cast<float>(i % 2)});
    back.push_back({static_cast<float>(i) * 0.07f, static_cast<float>(i % 2)});
  }
  song.tracks[0].envelopes = {MakeEnvelope(legato, there), MakeEnvelope(arp, back)};
  Install(song);
  player.Turn(0, BlockParam::kRelease, 1);
  player.Turn(0, BlockParam::kArpRetrig, 2);  // KeyRes
  player.velmora->Song().SetMidiSequencerTransport(true, 0);
  for (int i = 0; i < 100; ++i) {
    // Press and release both fall into the coming 512 frames, so each round tests a whole key
    // stroke in one buffer.
    player.Press(60, player.now + 100);
    player.Release(60, player.now + 400);
    const Sound sound = player.Play(512);
    EXPECT_GT(sound.Peak(100, 400), 0.01) << i;
  }
}

// One note of both in one buffer: neither ends what the other one holds.
TEST_F(SongPlayed, SongAndKeysTakeTurnsOnANote) {
  Install(SongWith({MakeNote(1, 1, 60)}));  // frames 24,000 to 48,000
  Start(0);
  player.Press(60, 12000);
  player.Release(60, 24200);
  player.Play(24000);
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);
  // These 512 frames hold the song's start at 24,000 and the hand's release at 24,200, which must
  // not end the song's note.
  player.Play(512);
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);
  // Now the other way round: the hand strikes at 47,800, the song lets go at 48,000, and the key
  // stays down.
  player.Press(60, 47800);
  player.Play(24000);
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);
  player.Release(60);
  player.Play(512);
  EXPECT_TRUE(velmora.Block(0).HeldNotes().none());
}

TEST_F(SongPlayed, AKnobFollowsItsEnvelopeButObeysTheHand) {
  const int cutoff = BlockParamIndex(2, BlockParam::kCutoff);
  Project song;
  song.tracks[2].envelopes = {MakeEnvelope(cutoff, {{0, 0.25f}, {4, 0.75f}})};
  Install(song);
  const auto value = [&] { return velmora.GetParam(cutoff)->GetNormalized(); };
  Start(2);
  player.Play(512);
  // Beat 2 is halfway from 0.25 to 0.75.
  EXPECT_NEAR(value(), 0.5, 0.01);
  EXPECT_NEAR(velmora.Engine().Param(cutoff), velmora.GetParam(cutoff)->Value(), 1e-9);
  // From here to the matching End call the knob is in the hand, and the song may not move it.
  velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  velmora.SendParameterValueFromUI(cutoff, 0.9);
  player.Play(4800);
  EXPECT_NEAR(value(), 0.9, 0.01);
  velmora.EndInformHostOfParamChangeFromUI(cutoff);
  player.Play(512);
  // The song has gone on meanwhile: 512 + 4800 + 512 frames are 0.24 beats, and at beat 2.24 the
  // line stands at 0.53.
  EXPECT_NEAR(value(), 0.53, 0.01);
}

// Wherever it stops: a fade-out would leave the keys silent, and a saved sound with them.
TEST_F(SongPlayed, AStoppedSongGivesItsKnobsBackAsHandsHaveLeftThem) {
  constexpr int kVolume = GlobalParam::kMasterVolume, kMacro = GlobalParam::kMacro;
  Project song;
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {MakeEnvelope(kVolume, {{0, 0.4f}, {4, 0}}),
                                                      MakeEnvelope(kMacro, {{0, 0.1f}, {4, 0.9f}})};
  Install(song);
  player.Turn(kVolume, 0.8);
  const auto before = velmora.CurrentSound();
  const auto volume = [&] { return velmora.GetParam(kVolume)->Value(); };
  Start(3);
  // Two beats from beat 3 lead past the last point at 4, so the volume rests at the 0 of that
  // point when the song is stopped.
  player.Play(48000);
  EXPECT_LT(volume(), 0.1);
  // A sound taken while the song plays holds the values that hands have set, not those of the
  // envelopes.
  EXPECT_EQ(velmora.CurrentSound()->params, before->params) << "saved while it plays";
  player.Turn(kMacro, 0.3);  // stays, though the song goes on with it
  player.Play(4800);
  EXPECT_GT(velmora.GetParam(kMacro)->Value(), 0.4);
  Stop();
  player.Play(512);
  EXPECT_EQ(volume(), 0.8);
  EXPECT_NEAR(velmora.GetParam(kMacro)->Value(), 0.3, 1e-6);
  player.Press(60, player.now);
  EXPECT_GT(player.Play(9600).Peak(), 0.05);
  // The undo has to return to the macro's value from before the hand's 0.3, and not to one that
  // the envelope passed through.
  velmora.UndoParamChange();
  EXPECT_EQ(velmora.GetParam(kMacro)->Value(), before->params[kMacro])
      << "no step leads to a place of the song";
}

TEST_F(SongPlayed, AMutedRowGivesItsKnobsBackWhileTheSongPlays) {
  constexpr int kVolume = GlobalParam::kMasterVolume;
  Project song;
  velmora_seq::Track& global = song.tracks[velmora_seq::kGlobalTrack];
  global.envelopes = {MakeEnvelope(kVolume, {{0, 0.4f}, {4, 0}})};
  Install(song);
  player.Turn(kVolume, 0.8);
  Start(3);
  // The third round unmutes the row again, so the envelope has to take the knob back as well as
  // give it up. The transport runs on through each Install.
  for (const bool isMuted : {false, true, false}) {
    global.muted = isMuted;
    Install(song);
    player.Play(512);
    EXPECT_EQ(velmora.GetParam(kVolume)->Value() == 0.8, isMuted);
  }
}

// A double click means the usual value, even where the song has just come to it.
TEST_F(SongPlayed, WhatAHandSetsStaysThoughTheSongHadSetTheSame) {
  constexpr int kMacro = GlobalParam::kMacro;
  Project song;
  // An envelope's 0.5 is a macro's value of 0. The line stays there for a beat and then rises,
  // which shows later that the song still leads the knob.
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {MakeEnvelope(kMacro, {{0, 0.5f}, {1, 0.5f}, {4, 1}})};
  Install(song);
  player.Turn(kMacro, 0.3);
  Start();
  player.Play(512);
  ASSERT_EQ(velmora.GetParam(kMacro)->Value(), 0);
  // The knob is already at 0 through the song, so this changes no value, yet it has to replace the
  // hand's earlier 0.3. If equal values were passed over, stopping would bring back the 0.3.
  velmora.SendParameterValueFromUI(kMacro, 0.5);
  player.Play(48000);
  ASSERT_GT(velmora.GetParam(kMacro)->Value(), 0.1);
  Stop();
  player.Play(512);
  EXPECT_EQ(velmora.GetParam(kMacro)->Value(), 0);
}

TEST_F(SongPlayed, AKeyOverTheEchoesOfAStoppedSongBeginsWithMacrosAtRest) {
  constexpr int kDelay = 8;
  PlayShortNotes();
  player.Turn(FXSendParamNumber(kDelay, 0), 1);
  player.Turn(FXParamNumber(kDelay, 3), 50);  // the mix
  Project song = SongWith({MakeNote(0, 0.5f, 60)});
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {MakeEnvelope(GlobalParam::kMacro, {{0, 1}, {16, 1}})};
  Install(song);
  Start();
  player.Play(24000);
  Stop();
  player.Play(4800);
  // Both conditions have to hold before the key comes: the echoes still sound, and the master
  // still works with the song's macro. Otherwise the 0 at the end would prove nothing.
  ASSERT_TRUE(velmora.Engine().RingsOut());
  ASSERT_GT(velmora.Engine().master.Now().Macro(0), 0.9) << "echoes end as they began";
  player.Press(60, player.now);
  player.Play(512);
  EXPECT_EQ(velmora.Engine().master.Now().Macro(0), 0);
}

TEST_F(SongPlayed, ASoloThatTheSongHasSwitchedIsntSaved) {
  Project song;
  song.tracks[1].envelopes = {MakeEnvelope(BlockParamIndex(1, BlockParam::kSolo), {{0, 1}})};
  Install(song);
  Start();
  player.Play(4800);
  ASSERT_TRUE(velmora.BlockSwitch(1, BlockParam::kSolo));
  // The envelope moves the block's switch but not the solo flag of the track, so a saved sound
  // doesn't take over what the song did for the moment.
  EXPECT_FALSE(velmora.CurrentSound()->project.tracks[1].solo);
  Stop();
  player.Play(512);
  EXPECT_FALSE(velmora.BlockSwitch(1, BlockParam::kSolo));
}

TEST_F(SongPlayed, AFadeOutEndsInSilence) {
  player.Turn(0, BlockParam::kRelease, 1000);
  Project song = SongWith({MakeNote(0, 8, 60)});
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {
      MakeEnvelope(GlobalParam::kMasterVolume, {{0, 0.5f}, {2, 0}})};
  Install(song);
  Start();
  // The fade ends at beat 2, frame 48,000, and 4,800 frames more are rendered. The note lasts
  // until beat 8, so the stop below finds it held and sends it into its long release.
  EXPECT_GT(player.Play(2 * 24000 + 4800).Peak(), 0.05);
  // Stopping gives the volume knob back, and used at once it would make the release loud. The old
  // volume stays in force until a new key is struck.
  Stop();
  EXPECT_LT(player.Play(24000).Peak(), 1e-4) << "what rings out stays as quiet as it was";
  player.Press(72, player.now + 100);
  EXPECT_GT(player.Play(9600).Peak(), 0.05);
}

// One switch, seen from two sides.
// Sixteenths of a hand over eighths of the song, on one key: a pluck that isn't struck has died away.
TEST_F(SongPlayed, KeysAndSongStrikeTheSameNoteAndNeitherSilencesTheOther) {
  constexpr int kStep = 6000;
  Project song = SongWith({});
  // The song strikes at every second step and holds for 0.45 beats, 10,800 frames. Each stroke of
  // the hand, 900 to 4,000 frames into a step, falls within one of these notes.
  for (int i = 0; i < 8; ++i) song.tracks[0].items[0].notes.push_back(MakeNote(0.5f * i, 0.45f, 60));
  Install(song);
  for (const auto& [param, value] : {std::pair{BlockParam::kAttack, 0},
                                     {BlockParam::kDecay, 20},
                                     {BlockParam::kSustain, 0},
                                     {BlockParam::kRelease, 20}})
    player.Turn(0, param, value);
  player.Play(512);
  for (const bool holds : {false, true}) {  // or one key that is down all the time
    SCOPED_TRACE(holds);
    if (holds) player.Press(60, player.now);
    // Gives a held key time to die away, so that the song's first stroke is measured by itself.
    player.Play(4800);
    Start();
    const int64_t start = player.now;
    for (int i = 0; i < 16 && !holds; ++i)
      player.Press(60, start + i * kStep + 900), player.Release(60, start + i * kStep + 4000);
    const Sound sound = player.Play(16 * kStep);
    for (int i = 0; i < 16; ++i) {
      // With a held key the hand strikes just once, before the song starts, so its strokes are
      // checked in the first round alone. The song's own come at even steps in both rounds.
      const int64_t hand = i * kStep + 900, own = i * kStep;
      EXPECT_TRUE(holds || sound.Peak(hand, hand + 600) > 0.05) << "the hand's " << i;
      EXPECT_TRUE(i % 2 || sound.Peak(own, own + 600) > 0.05) << "the song's " << i;
    }
    Stop();
    player.Play(4800);
    EXPECT_EQ(velmora.Block(0).HeldNotes()[60], holds) << "it ends with the last who holds it";
    player.Release(60, player.now);
    player.Play(4800);
    EXPECT_TRUE(velmora.Block(0).HeldNotes().none());
  }
}

TEST_F(SongPlayed, AChordIsRecordedFromKeysOnly) {
  Install(SongWith({MakeNote(0, 16, 36)}));
  Start();
  player.Press(60);
  player.Play(1000);
  velmora.StartChordRecording();
  player.Press(64, player.now);
  player.Play(1000);
  velmora.StopChordRecording();
  player.Play(1000);
  // A chord is kept as distances from its lowest note. Key 60 counts though it was down before
  // recording began. With the song's 36 in it the result would be 0, 24, 28.
  EXPECT_EQ(velmora.mModes.keys.chord, (std::vector{0, 4}));
  Stop();
  player.Play(1000);
  EXPECT_FALSE(velmora.Block(0).HeldNotes()[36]);
}

// It chooses what is heard. The others play on with their lanes, since the block may live on them.
TEST_F(SongPlayed, SoloOfABlockIsThatOfItsTrack) {
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  Project song = SongWith({MakeNote(0, 16, 60)});
  song.tracks[0].envelopes = {MakeEnvelope(cutoff, {{0, 0.25f}})};
  song.tracks[1].solo = true;
  Install(song);
  Start();
  // Silent, but not stopped: the checks below still find the note held and the cutoff led by its
  // envelope.
  EXPECT_EQ(player.Play(4800).Peak(), 0);
  EXPECT_TRUE(velmora.BlockSwitch(1, BlockParam::kSolo));
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);
  EXPECT_NEAR(velmora.GetParam(cutoff)->GetNormalized(), 0.25, 0.01);
  uint64_t generation;
  velmora.Song().GetMidiSequencerProject(&generation);
  // Turning the block's switch by hand also clears the solo of the track in the stored project,
  // which makes the generation read above an old one.
  player.Turn(1, BlockParam::kSolo, 0);
  player.Play(1000);
  EXPECT_GT(player.Play(4800).Peak(), 0.01);
  EXPECT_FALSE(velmora.Song().GetMidiSequencerProject().tracks[1].solo);
  EXPECT_EQ(velmora.Song().UpdateMidiSequencerProject(song, generation), 0u);  // knows the old switch
}

TEST_F(SongPlayed, PitchBendOnTheGlobalTrackBendsAllBlocksWhileItPlays) {
  Project song;
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {
      MakeEnvelope(velmora_seq::kTargetPitchBend, {{0, 1}}),
      MakeEnvelope(velmora_seq::kTargetModWheel, {{0, 0.5f}})};
  Install(song);
  Start();
  player.Play(512);
  for (int b = 0; b < kNumBlocks; ++b) {
    // For the bend an envelope's 0.5 is rest and its 1 is full bend upwards, whereas the mod wheel
    // takes the envelope's value as it is.
    EXPECT_EQ(velmora.Block(b).mPitchBendValue, 1);
    EXPECT_EQ(velmora.Block(b).mModWheelValue, 0.5);
  }
  Stop();
  // The bend is looked at after a new key, since notes that ring out keep theirs.
  player.Press(60, player.now + 512);
  player.Play(1024);
  EXPECT_EQ(velmora.Block(0).mPitchBendValue, 0);
}

// A bent note of one block, and a dive of all.
TEST_F(SongPlayed, OfABlocksWheelAndThatOfAllTheOneCountsThatIsFartherFromRest) {
  Project song;
  const auto bend = [](std::vector<velmora_seq::AutomationPoint> points) {
    return MakeEnvelope(velmora_seq::kTargetPitchBend, std::move(points));
  };
  song.tracks[0].envelopes = {bend({{0, 0.5f}, {1, 0.75f}, {2, 0.75f}, {2.1f, 0.5f}})};
  song.tracks[velmora_seq::kGlobalTrack].envelopes = {bend({{0, 0.5f}, {3, 0.5f}, {3.1f, 0}, {4, 0.5f}})};
  Install(song);
  // At 1.5 the block's 0.75 is a bend of 0.5 and the global line rests. At 2.5 both rest. At 3.1
  // the dive reaches -1 in all blocks, as the block's own line is at rest.
  for (const auto& [beat, own, others] : {std::tuple(1.5, 0.5, 0.0), {2.5, 0.0, 0.0}, {3.1, -1.0, -1.0}}) {
    Start(beat);
    // A short stretch, so that the song is still close to the beat it was started from.
    player.Play(64);
    EXPECT_NEAR(velmora.Block(0).mPitchBendValue, own, 0.01) << beat;
    EXPECT_NEAR(velmora.Block(1).mPitchBendValue, others, 0.01) << beat;
  }
  // A take of block 1 puts its own line to rest, and leaves the dive.
  velmora.Song().SetMidiSeqRecording(true);
  Start(0.5);
  // Recording starts at beat 0.5, so the hand bends at 1.5 and is back at rest soon after. At
  // 1.75, where the next Play ends, the block's own line would give 0.5.
  player.Send(iplug::IMidiMsg::PitchWheel(-0.4), player.now + 24000);
  player.Send(iplug::IMidiMsg::PitchWheel(0), player.now + 26000);
  player.Play(30000);
  EXPECT_EQ(velmora.Block(0).mPitchBendValue, 0);
  // This leads to 2.6 beats after the start, which is beat 3.1, the bottom of the dive.
  player.Play(static_cast<int>(2.6 * 24000) - 30000);
  EXPECT_LT(velmora.Block(0).mPitchBendValue, -0.9);
}

// A hand that has corrected it in one pass of a loop hears the line again in the next.
TEST_F(SongPlayed, ALineThatIsRecordedComesBackWithEachPass) {
  Project song;
  song.loopEnd = 4;
  song.tracks[0].envelopes = {MakeEnvelope(velmora_seq::kTargetPitchBend, {{0, 0.5f}, {1, 1}, {2, 0.5f}})};
  Install(song);
  Start();
  velmora.Song().SetMidiSeqRecording(true);
  player.Send(iplug::IMidiMsg::PitchWheel(-0.4), player.now + 36000);
  player.Send(iplug::IMidiMsg::PitchWheel(0), player.now + 38000);
  player.Play(40000);
  EXPECT_EQ(velmora.Block(0).mPitchBendValue, 0);
  // In all 126,000 frames have passed, 30,000 of them in the second pass, so the song is at beat
  // 1.25. There the line stands at 0.875, a bend of 0.75.
  player.Play(96000 - 10000);
  EXPECT_NEAR(velmora.Block(0).mPitchBendValue, 0.75, 0.05);
}

TEST_F(SongPlayed, WhatRingsOutStaysBentWhenTheSongStops) {
  player.Turn(0, BlockParam::kRelease, 2000);
  Project song = SongWith({MakeNote(0, 8, 69)});
  song.tracks[0].envelopes = {MakeEnvelope(velmora_seq::kTargetPitchBend, {{0, 1}})};
  Install(song);
  Start();
  const double bent = player.Play(24000).Frequency(12000, 23000);
  EXPECT_GT(bent, 480);
  Stop();
  // The release must keep the pitch of the held note, though the song that bent it is gone.
  EXPECT_NEAR(player.Play(12000).Frequency(500, 11500), bent, 0.5);
  player.Press(69, player.now);
  player.Play(4096);
  EXPECT_NEAR(player.Play(24000).Frequency(0, 23000), 440, 0.5);
}

TEST_F(SongPlayed, AHandTakesAWheelFromTheSongAndGivesItBackAtRest) {
  Project song;
  song.tracks[0].envelopes = {MakeEnvelope(velmora_seq::kTargetPitchBend, {{0, 0.75f}})};
  Install(song);
  player.Send(iplug::IMidiMsg::PitchWheel(0.2));  // before the song begins
  player.Play(512);
  EXPECT_NEAR(velmora.Block(0).mPitchBendValue, 0.2, 0.001);
  Start();
  for (const auto& [hand, heard] : {std::pair(0.2, 0.5), {-1.0, -1.0}, {0.0, 0.5}}) {
    // The first round sends nothing, since the wheel has stood at 0.2 from before the start. The
    // song's 0.5 is farther from rest and wins, as the hand's -1 does in the second round.
    if (hand != 0.2) player.Send(iplug::IMidiMsg::PitchWheel(hand), player.now);
    player.Play(1024);
    // A wheel that comes to rest isn't given back at once: after 1,024 frames it still counts as
    // the hand's, and after 8,192 more the song's 0.5 is back.
    if (hand == 0) {
      EXPECT_EQ(velmora.Block(0).mPitchBendValue, 0) << "it may only pass";
    }
    player.Play(8192);
    EXPECT_NEAR(velmora.Block(0).mPitchBendValue, heard, 0.001) << hand;
  }
}

TEST_F(SongPlayed, KeysAndSongShareTheNotesOfABlock) {
  Install(SongWith({MakeNote(0, 1, 60), MakeNote(3, 1, 62)}));
  for (const int channel : {0, 3}) {
    Start();
    player.Press(60, player.now + 6000, 100, channel);
    // 30,000 frames lead to beat 1.25, past the end of the song's note at beat 1, while the hand
    // has held the key since frame 6,000.
    player.Play(30000);
    EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);  // the song has let go, the hand hasn't
    player.Release(60, player.now, channel);
    player.Play(1000);
    EXPECT_TRUE(velmora.Block(0).HeldNotes().none()) << channel;

    player.Press(62, player.now, 100, channel);
    Start(3.5);
    player.Play(1000);
    player.Release(62, player.now, channel);
    player.Play(1000);
    EXPECT_TRUE(velmora.Block(0).HeldNotes()[62]);  // now the other way round
    // Leads past beat 4, where the song's note ends as well.
    player.Play(24000);
    EXPECT_TRUE(velmora.Block(0).HeldNotes().none()) << channel;
  }
}

TEST_F(SongPlayed, SwitchingABlockOffAndOnBringsItsSongNotesBack) {
  Install(SongWith({MakeNote(0, 8, 60)}));
  Start();
  player.Play(1000);
  player.Turn(0, BlockParam::kOscOn, 0);
  player.Play(1000);
  player.Turn(0, BlockParam::kOscOn, 1);
  player.Play(1000);
  // The note began at beat 0 and has no second start, so switching the block on has to take it up
  // in the middle.
  EXPECT_TRUE(velmora.Block(0).HeldNotes()[60]);
  velmora.Panic();
  player.Play(1000);
  EXPECT_FALSE(velmora.Song().mSequencer.transport.IsPlaying());
  EXPECT_EQ(player.Play(1000).Peak(), 0);
}

// Four steps to the beat, an octave up and down; five of them are looped.
TEST_F(SongPlayed, ArpeggiatorsBeginAnewWithEachPassOfALoop) {
  PlayShortNotes();
  player.Turn(0, BlockParam::kArpOn, 1);
  player.Turn(0, BlockParam::kArpSync, 1);
  player.Turn(0, BlockParam::kArpSteps, 2);
  player.Turn(0, BlockParam::kArpPitch + 1, 12);
  // Turns the rate up until a step lasts no more than a quarter of a beat, so the test needs no
  // fixed knob position.
  double rate = 0;
  while (SyncStepAt(rate).beats > 0.25) rate += 0.01;
  velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kArpRate), rate);
  player.Press(60);
  velmora.Song().SetMidiSequencerTransportLoop(0, 1.25);
  Start();
  const Sound sound = player.Play(3 * 30000);
  for (int step = 0; step < 15; ++step) {
    // The pattern has two steps and a pass five. Step 5 opens the second pass and must be low
    // again; an arpeggiator that ran on would play the high note there.
    const double pitch = step % 5 % 2 ? 523.25 : 261.63;
    EXPECT_NEAR(sound.Frequency(6000 * step + 500, 6000 * step + 5000), pitch, 2) << step;
  }
}

// With "StepRes", too, its first pass sounds like the others.
TEST_F(SongPlayed, AnArpeggioOfAClipBeginsWithTheSong) {
  PlayShortNotes();
  player.Turn(0, BlockParam::kArpOn, 1);
  player.Turn(0, BlockParam::kArpRetrig, 1);
  player.Turn(0, BlockParam::kArpPitch + 1, 12);
  player.Turn(0, BlockParam::kRetrigger, 1);
  double rate = 0;
  while (SyncStepAt(rate).beats > 0.25) rate += 0.01;
  velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kArpRate), rate);
  Install(SongWith({MakeNote(0, 1, 60)}));
  velmora.Song().SetMidiSequencerTransportLoop(0, 2);
  // Lets the instrument run for a while first, so that the song doesn't begin on its first frame.
  player.Play(1000);
  Start();
  const Sound sound = player.Play(4 * 48000);
  for (int64_t pass = 0; pass < 4 * 48000; pass += 48000) {
    EXPECT_GT(sound.Peak(pass, pass + 3000), 0.05) << pass;
    EXPECT_NEAR(sound.Frequency(pass + 500, pass + 5000), 261.63, 2) << pass;
    EXPECT_NEAR(sound.Frequency(pass + 6500, pass + 11000), 523.25, 2) << pass;
  }
}

// A melody that was recorded over a held chord cuts its notes in two. Where all notes end, the next chord
// begins the pattern anew, also with a note that both have.
TEST_F(SongPlayed, AnArpeggioGoesOnWithANoteOfItsChordThatIsStruckAgain) {
  player.Turn(0, BlockParam::kArpOn, 1);
  double rate = 0;
  while (SyncStepAt(rate).beats > 0.25) rate += 0.01;
  velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kArpRate), rate);
  for (const float over : {0.f, 0.1f}) {  // that the first one rings over the next one
    Install(SongWith({MakeNote(0, 2, 60), MakeNote(0, 2, 64), MakeNote(0, 0.75f + over, 67),
                      MakeNote(0.75f, 1.25f, 67), MakeNote(2, 2, 60), MakeNote(2, 2, 65)}));
    Start();
    std::vector<int> heard;
    // Steps last a quarter of a beat, 6,000 frames, and are looked at in their middle. The first
    // chord fills eight of them, with 67 struck again at step 3, and step 8 opens the next chord
    // with its lowest note.
    for (int step = 0; step < 10; ++step) {
      player.Play(3000);
      heard.push_back(static_cast<int>(velmora.Block(0).HeldNotes()._Find_first()));
      player.Play(3000);
    }
    EXPECT_EQ(heard, (std::vector{60, 64, 67, 60, 64, 67, 60, 64, 60, 65})) << over;
    Stop();
    player.Play(6000);
  }
}

TEST_F(SongPlayed, ABlockThatFollowsAnothersArpeggiatorPlaysItsTrack) {
  player.Turn(1, BlockParam::kOscOn, 1);
  Project song = SongWith({MakeNote(0, 8, 60)});
  song.tracks[1].items = {MakeItem(0, 16, {MakeNote(0, 8, 70)})};
  Install(song);
  Start();
  player.Play(1000);
  const auto plays = [&](int note) { return velmora.Block(1).HeldNotes() == NoteSet().set(note); };
  EXPECT_TRUE(plays(70));
  // Block 1 now takes its notes from the arpeggiator of block 0, so the 60 of track 0 replaces the
  // 70 of its own track. A source of -1 undoes this and has to find the 70 in the middle of its
  // length.
  velmora.SetArpSource(1, 0);
  player.Play(1000);
  EXPECT_TRUE(plays(60));
  velmora.SetArpSource(1, -1);
  player.Play(1000);
  EXPECT_TRUE(plays(70));
}

// Beats 8 to 12 are looped; the key comes in the third pass.
TEST_F(SongPlayed, LiveKeysAreHandedToTheEditorWithTheirBeats) {
  Project song;
  song.loopStart = 8;
  song.loopEnd = 12;
  Install(song);
  player.Turn(1, BlockParam::kOscOn, 1);
  player.Turn(2, BlockParam::kOscOn, 1);
  velmora.Song().SetMidiSequencerInputMask(0b100);
  Start(8);
  // Counts beats from player.now, not from the start of the song. Playing begins at beat 8, so
  // 9.25 beats later it would be 17.25, and two passes of 4 beats back that is 9.25 again.
  const auto at = [&](double beat) { return player.now + static_cast<int64_t>(beat * 24000); };
  player.Press(60, at(9.25));
  player.Release(60, at(9.75));
  player.Play(at(9.5) - player.now);
  // The mask 0b100 has bit 2 set, so the key goes to block 2 alone.
  for (int b = 0; b < kNumBlocks; ++b) EXPECT_EQ(velmora.Block(b).HeldNotes()[60], b == 2) << b;
  player.Play(48000);

  MidiSequencerInput input;
  for (const double beat : {9.25, 9.75}) {
    ASSERT_TRUE(velmora.Song().ReadMidiSequencerInput(input));
    EXPECT_NEAR(input.at.beat, beat, 1e-4);
    EXPECT_EQ(input.msg.NoteNumber(), 60);
    EXPECT_EQ(input.msg.IsNoteOn(), beat == 9.25);
    EXPECT_EQ(input.recordMask, 0b100);
    EXPECT_TRUE(input.transportRunning);
  }
  EXPECT_FALSE(velmora.Song().ReadMidiSequencerInput(input));

  player.Press(62);
  player.Play(1000);
  EXPECT_TRUE(velmora.Block(2).HeldNotes()[62]);
  velmora.Song().SetMidiSequencerInputMask(-1);
  player.Play(1000);
  EXPECT_TRUE(velmora.Block(2).HeldNotes()[62]) << "the finger is still down";
  player.Release(62);
  player.Play(1000);
  EXPECT_TRUE(velmora.Block(2).HeldNotes().none());
  // Once the mask is -1, neither the earlier press of 62 nor its release can be read.
  EXPECT_FALSE(velmora.Song().ReadMidiSequencerInput(input));
}

// A bass in Legato plays only the roots of recorded chords. With a flip, the last one goes on from the chord
// before.
TEST_F(SongPlayed, RowsRecordOfAChordWhatTheyPlayOfIt) {
  player.Turn(0, BlockParam::kLegato, 1);
  player.Turn(1, BlockParam::kOscOn, 1);
  velmora.SetRecordedChord({0, 4, 7}, true);
  velmora.Song().SetMidiSequencerInputMask(3);
  Start();
  for (const bool flips : {false, true}) {
    velmora.SetHoldOneKeyFlip(flips);
    std::array<std::string, 2> rows;
    // The keys stay down together and are released after the last one, so each chord is struck
    // while the ones before are held.
    for (const int key : {48, 53, 60}) {
      player.Press(key, player.now);
      player.Play(1000);
    }
    for (const int key : {48, 53, 60}) player.Release(key, player.now);
    player.Play(2000);
    MidiSequencerInput input;
    while (velmora.Song().ReadMidiSequencerInput(input)) {
      // A recordMask has one bit for each row that is to record the note. Releases are read as
      // well, to empty the queue, but not listed.
      for (int row = 0; row < 2 && input.msg.IsNoteOn(); ++row)
        if (input.recordMask >> row & 1) rows[row] += std::to_string(input.msg.NoteNumber()) + " ";
    }
    EXPECT_EQ(rows[0], "48 53 60 ") << flips;
    EXPECT_EQ(rows[1], "48 52 55 53 57 60 60 64 67 ") << flips;
  }
}

// A bass under HOLD goes on while another track is chosen and played, also on the same key.
TEST_F(SongPlayed, HeldKeysBelongToTheBlocksThatTheyStarted) {
  player.Turn(1, BlockParam::kOscOn, 1);
  const auto notes = [&](int b) { return velmora.Block(b).HeldNotes(); };
  velmora.Song().SetMidiSequencerInputMask(1);
  velmora.SetHold(true);
  player.Press(36);
  // HOLD keeps the note after this release, so block 0 goes on with 36 by itself.
  player.Release(36, 100);
  player.Play(1000);
  velmora.Song().SetMidiSequencerInputMask(2);
  // 36 is struck again, now for block 1. Block 0 holds the same key and must neither lose it nor
  // take up the 60.
  for (const int key : {60, 36}) player.Press(key), player.Release(key, player.now + 100);
  player.Play(1000);
  EXPECT_EQ(notes(0), NoteSet().set(36));
  EXPECT_EQ(notes(1), NoteSet().set(36).set(60));
  velmora.Song().SetMidiSequencerInputMask(-1);
  player.Play(1000);
  EXPECT_EQ(notes(0), NoteSet().set(36));
  EXPECT_EQ(notes(1), NoteSet().set(36).set(60));
  velmora.SetHold(false);
  player.Play(1000);
  EXPECT_TRUE((notes(0) | notes(1)).none());
}

// Stands in for the sequencer's view and notes what it is told. The track bits of all calls are
// gathered in changed, and points keeps the recorded values in the order in which they came.
class Editor : public ISequencerEditor {
 public:
  void OnParamRecordChanged(uint32_t tracks) override { changed |= tracks; }
  void RecordAutomationPoint(int track, int param, float value, bool /*isHeld*/) override {
    points.push_back({track, param, value});
  }

  struct Point {
    int track, param;
    float value;
  };
  std::vector<Point> points;
  uint32_t changed = 0;
};

TEST_F(SongPlayed, WheelsAndKnobsAreRecordedOnArmedTracks) {
  // Without an editor, the blocks that feed each other belong together.
  player.Turn(1, BlockParam::kSendTo, 1);
  player.Turn(1, BlockParam::kAM, 1);
  velmora.Song().SetOscParamRecordActive(0, true);
  for (int b = 0; b < kNumBlocks; ++b) EXPECT_EQ(velmora.Song().GetOscParamRecordActive(b), b < 2) << b;

  Start(1);
  player.Send(iplug::IMidiMsg::PitchWheel(0.5, 0));
  player.Play(512);
  MidiSequencerInput input;
  ASSERT_TRUE(velmora.Song().ReadMidiSequencerInput(input));
  // Bits 0 and 1: the wheel is recorded on both armed blocks, though one alone was armed by hand.
  EXPECT_EQ(input.recordMask, 3);
  EXPECT_NEAR(input.at.beat, 1, 1e-4);

  Editor editor;
  velmora.Song().SetSequencerEditor(&editor);
  velmora.Song().SetGlobalParamRecordActive(true);
  // Bit 8 is the global track. The blocks were armed before the editor was set, so their bits
  // don't appear.
  EXPECT_EQ(editor.changed, 0x100u);
  player.Send(iplug::IMidiMsg::PitchWheel(0.3, 0), player.now);
  player.Play(512);
  ASSERT_TRUE(velmora.Song().ReadMidiSequencerInput(input));
  EXPECT_EQ(input.recordMask, 3) << "the blocks' own lines suffice";
  // A parameter goes to the track it belongs to: the blend of block 1 to track 1 and the macro to
  // track 8. Track 2 isn't armed, so two points remain of three.
  velmora.Song().RecordTouchedSequencerParameter(GlobalParam::kSpectralBlend + 1);
  velmora.Song().RecordTouchedSequencerParameter(GlobalParam::kSpectralBlend + 2);  // not armed
  velmora.Song().RecordTouchedSequencerParameter(GlobalParam::kMacro);
  ASSERT_EQ(editor.points.size(), 2u);
  EXPECT_EQ(editor.points[0].track, 1);
  EXPECT_EQ(editor.points[1].track, 8);
  // The editor lives in this function and the instrument in the fixture, which outlives it, so the
  // pointer has to be taken back.
  velmora.Song().SetSequencerEditor(nullptr);
}

}  // namespace
