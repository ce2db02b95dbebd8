/*
 * Sings takes into the song through a simulated microphone and checks which clips then stand in
 * the first audio track. A test installs a fresh project, presses REC, lets the transport run to
 * given beats and stops it, then reads the song as rounded text. A voice reaches the song only
 * some time after its pass, so a test waits for it before it looks, unless that gap is what it is
 * about. Undo, redo and Delete are then tried on the result, which shows where one step ends and
 * the next begins.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <string>

#include "editor/open_song.h"
#include "instrument/sequencer/plan.h"
#include "instrument/sequencer/song_rows.h"
#include "support/sample_buffer.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Somebody sings into the song.
class SongSungIn : public OpenSong {
 protected:
  // The history is cleared last, so the steps that a test can undo are those of its own take. A
  // range left empty means no loop.
  void Install(float length, BeatRange loop = {}, std::vector<Item> voices = {}) {
    Project song;
    song.length = length;
    song.loopStart = static_cast<float>(loop.start);
    song.loopEnd = static_cast<float>(loop.end);
    song.audioTracks[0].items = std::move(voices);
    ASSERT_NE(Desk().UpdateMidiSequencerProject(song, 0), 0u);
    Desk().SetMidiSeqMicArmed(true);
    Play(0.1);
    open.velmora.ClearHistory();
  }
  // All files of the take are on the disk, and in the song.
  void Stop() {
    Click(SongButton::kPlay);
    Settle();
  }
  // Waits for the desk to finish its take and then plays on a little, so that the editor can
  // follow before anything is compared.
  void Settle() {
    ASSERT_TRUE(open.Until([&] { return !Desk().IsMidiSeqMicTakeWaiting(); }));
    Play(0.1);
  }
  // Until a clip has come, as it does a moment after its pass.
  void AwaitVoices(size_t count) {
    // Counts the clips of the whole track, so clips that were installed beforehand count too.
    ASSERT_TRUE(open.Until([&] { return Song().audioTracks[0].items.size() >= count; }));
    Play(0.05);
  }
  void Strike(int key) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
    Play(0.2);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
    Play(0.1);
  }
  // Sums over all clips of the track, as notes of different rounds may lie in different clips.
  size_t Notes() {
    size_t notes = 0;
    const Project song = Song();
    for (const Item& clip : song.tracks[0].items) notes += clip.notes.size();
    return notes;
  }
  void Undo() {
    EXPECT_TRUE(open.velmora.UndoParamChange());
    Play(0.1);
  }
};

// By whole beats.
std::string Rounded(const Project& song) {
  // One "start-end " for each clip in the order of the track, which the expected texts have by
  // start and not by time of singing. Halves go up: a clip from 4.5 to 8.5 reads "5-9 ".
  std::string text;
  for (const Item& clip : song.audioTracks[0].items)
    text += std::to_string(std::lround(clip.start)) + "-" + std::to_string(std::lround(EndOf(clip))) + " ";
  return text;
}

// The wrong note falls into the second round, after the first voice has come. Its undo may take
// neither that voice nor the note 60 sung with it.
TEST_F(SongSungIn, UndoOfAWrongNoteLeavesTheVoiceThatWasSungBefore) {
  Install(8);
  Click(SongButton::kRecord);
  PlayUntil(2);
  Strike(60);
  // Halting shortly before the end and again behind it carries the take over the turn into its
  // second round.
  PlayUntil(7.8);
  PlayUntil(0.3);
  AwaitVoices(1);
  PlayUntil(2);
  Strike(61);
  Undo();
  EXPECT_EQ(Rounded(Song()), "0-8 ");
  EXPECT_EQ(Notes(), 1u);
  Strike(62);
  PlayUntil(5);
  Stop();
  EXPECT_EQ(Notes(), 2u);
  EXPECT_EQ(Rounded(Song()), "0-8 0-5 ");
  // The first step takes back the second round with key 62, the next one the first round with key
  // 60.
  for (const char* voices : {"0-8 ", ""}) {  // each with its note
    Undo();
    EXPECT_EQ(Rounded(Song()), voices);
    EXPECT_EQ(Notes(), *voices ? 1u : 0u);
  }
  // Nothing is left of the wrong note, neither as a step of its own nor inside another.
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(SongSungIn, ABrokenOffRoundIsTakenBackOrDeletedAlone) {
  Install(16, {0, 4});
  // Leaves one whole round of the loop and half of a second one. The text it expects holds only if
  // the track was empty before, so the undos between its two calls matter.
  const auto sing = [this] {
    Click(SongButton::kRecord);
    PlayUntil(3.8);
    PlayUntil(0.3);
    AwaitVoices(1);
    PlayUntil(2);
    Stop();
    EXPECT_EQ(Rounded(Song()), "0-4 0-2 ");
  };
  sing();
  Undo();
  EXPECT_EQ(Rounded(Song()), "0-4 ");
  Undo();
  EXPECT_FALSE(open.velmora.CanUndo());
  sing();
  // No clip is chosen here by hand: the voice that came last has to be the selected one after the
  // stop.
  open.Window().Key(iplug::kVK_DELETE);
  Play(0.1);
  EXPECT_EQ(Rounded(Song()), "0-4 ");
}

TEST_F(SongSungIn, ALateEndGivesWayToTheTakeThatGoesOnFromTheNextBar) {
  Install(16);
  for (const double from : {0.0, 8.0}) {
    Desk().SetMidiSequencerTransport(false, from);
    Play(0.1);
    Click(SongButton::kRecord);
    PlayUntil(from + 4);
    PlayUntil(from + 4.6);
    // The first take runs 0.6 beats past the bar line at 8, where the second one will begin. Alone
    // it would read "0-9 ", as it does again at the end.
    if (from == 0) PlayUntil(8.6);
    Stop();
  }
  // Compared exactly, since rounding would also accept an end a little beside the bar line.
  EXPECT_EQ(Song().audioTracks[0].items.at(0).length, 8);
  EXPECT_EQ(Rounded(Song()), "0-8 8-13 ");
  open.Window().Key(iplug::kVK_DELETE);  // a tone that was held over the line is whole again
  Play(0.1);
  EXPECT_EQ(Rounded(Song()), "0-9 ");
}

// It may have heard something by then.
TEST_F(SongSungIn, RecAfterTheButtonOfARowGoesOnWithAnArmedMicrophone) {
  Install(8);
  // The button of the row starts the recording and the transport; REC at beat 2 must neither stop
  // it nor begin a new take.
  Desk().SetOscParamRecordActive(0, true);
  Play(0.1);
  PlayUntil(2);
  Click(SongButton::kRecord);
  EXPECT_TRUE(Desk().mSequencer.mSeqRecording);
  PlayUntil(5);
  Stop();
  // The clip starts at 0 and not at 2, so what was sung before REC is kept.
  EXPECT_EQ(Rounded(Song()), "0-5 ");
  Undo();
  EXPECT_EQ(Rounded(Song()), "");
}

// The voice itself comes a moment later.
TEST_F(SongSungIn, WhoTakesBackARoundRightAfterItsEndTakesThatOne) {
  Install(16, {0, 4});
  Click(SongButton::kRecord);
  PlayUntil(3.8);
  PlayUntil(0.3);
  AwaitVoices(1);
  PlayUntil(2);
  Click(SongButton::kPlay);
  // The clip of the broken-off round may still be on its way. The step must belong to that round
  // all the same, not to the older "0-4 ".
  Undo();
  EXPECT_EQ(Rounded(Song()), "0-4 ");
  // The late voice must not slip back into the song after it was taken back.
  Settle();
  EXPECT_EQ(Rounded(Song()), "0-4 ");
  // Redo brings the voice too, though it had not arrived when its step was undone.
  EXPECT_TRUE(open.velmora.RedoParamChange());
  EXPECT_EQ(Rounded(Song()), "0-4 0-2 ");
}

TEST_F(SongSungIn, WhoDeletesItRightAfterItsEndDeletesNothingOlder) {
  Install(16, {}, {{.start = 8, .length = 4, .identity = 1}});
  // The older clip is selected on purpose: a Delete that went by this selection would hit it.
  Editor().Tools().commands.Choose({1});
  Click(SongButton::kRecord);
  PlayUntil(2);
  Click(SongButton::kPlay);
  // Pressed before the new voice is there, this must leave both clips alone; the same key after
  // the wait removes "0-2 ".
  open.Window().Key(iplug::kVK_DELETE);
  Settle();
  EXPECT_EQ(Rounded(Song()), "0-2 8-12 ");
  open.Window().Key(iplug::kVK_DELETE);
  Play(0.1);
  EXPECT_EQ(Rounded(Song()), "8-12 ");
}

TEST_F(SongSungIn, AMomentThatWasSungTooLongIsNoRound) {
  // A second round stopped at 0.3 in the loop or at 1 in the whole song leaves no clip, while 1.1
  // in the loop and 5 in the song do.
  const struct {
    BeatRange loop;
    float length;
    double stop;
    const char* voices;
  } cases[] = {
      {{0, 4}, 16, 0.3, "0-4 "}, {{0, 4}, 16, 1.1, "0-4 0-1 "}, {{}, 8, 1, "0-8 "}, {{}, 8, 5, "0-8 0-5 "}};
  for (const auto& [loop, length, stop, voices] : cases) {
    Install(length, loop);
    Click(SongButton::kRecord);
    PlayUntil(3.8);
    if (length == 8) PlayUntil(7.8);
    PlayUntil(stop);
    Stop();
    EXPECT_EQ(Rounded(Song()), voices);
  }
}

// Stop leaves the region before the last voice has come.
TEST_F(SongSungIn, NorIsOneInARegionThatPlays) {
  // The region turns from 8 back to 4, so a stop at 4.3 is 0.3 beats into the second round and
  // leaves nothing, and one at 5.5 leaves "4-6 ".
  for (const auto& [stop, voices] : {std::pair{4.3, "4-8 "}, {5.5, "4-8 4-6 "}}) {
    Install(16);
    Project song = Song();
    song.regions.push_back({.start = 4, .end = 8, .name = "Verse"});
    ASSERT_NE(Desk().UpdateMidiSequencerProject(song, 0), 0u);
    Desk().SetMidiSeqMicArmed(true);
    Play(0.1);
    Editor().Tools().transport.PlayRegion(0);
    Click(SongButton::kRecord);
    PlayUntil(7.8);
    PlayUntil(stop);
    Stop();
    EXPECT_EQ(Rounded(Song()), voices);
  }
}

TEST_F(SongSungIn, WhileOneSingsOnEachRoundComesWhole) {
  const struct {
    float length;
    BeatRange loop;
    double tempo, change, stop;  // in the second round the tempo changes at this beat
    const char* voices;
  } cases[] = {{4, {}, 119.2, 0, 0.1, "0-4 0-4 0-4 "},
               {8, {}, 120, 0.8, 0.1, "0-8 0-1 0-8 1-8 "},
               {8, {0, 4}, 120, 1.8, 2.5, "0-4 0-2 0-4 0-3 2-4 "}};
  for (const auto& [length, loop, tempo, change, stop, voices] : cases) {
    Install(length, loop);
    // Set for each case, as the one before may have left the tempo at 100.
    Desk().SetMidiSeqTempo(tempo);
    Click(SongButton::kRecord);
    size_t count = 0;
    for (int round = 0; round < 3; ++round) {
      if (round == 1 && change > 0) {
        PlayUntil(change);
        // A new tempo ends the running clip and begins another, so this round brings two: changed
        // at 0.8, it gives "0-1 " and "1-8 ".
        Desk().SetMidiSeqTempo(100);
        Play(0.05);
        AwaitVoices(++count);
      }
      PlayUntil((loop.end > 0 ? loop.end : length) - 0.2);
      PlayUntil(0.1);
      AwaitVoices(++count);
    }
    PlayUntil(stop);
    Stop();
    // In the last case three rounds, one cut and the tail up to 2.5 make five clips.
    EXPECT_EQ(Rounded(Song()), voices);
  }
}

TEST_F(SongSungIn, WhoSingsOverTheTurnLosesOnlyWhatWouldCoverSomething) {
  Item there;
  there.start = 1;
  there.length = 2;
  there.samplePath = "there.wav";
  // Singing starts at 6 and goes over the end at 8. The part behind the turn ends where an older
  // clip begins: stopped at 2, it shrinks to "0-1 " before the clip from 1 to 3.
  const struct {
    std::vector<Item> there;
    double stop;
    const char* voices;
  } cases[] = {{{}, 2, "0-2 6-8 "}, {{there}, 2, "0-1 1-3 6-8 "}, {{}, 0, "6-8 "}};
  for (const auto& [clips, stop, voices] : cases) {
    Install(8, {}, clips);
    Desk().SetMidiSequencerTransport(false, 6);
    Play(0.1);
    Click(SongButton::kRecord);
    PlayUntil(7.8);
    PlayUntil(stop);
    Stop();
    EXPECT_EQ(Rounded(Song()), voices);
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
  }
}

// Whether it goes on over a turn, was stopped in the middle, or a loop cuts it.
TEST_F(SongSungIn, ASungToneNeverClicks) {
  const struct {
    double from, to;
    BeatRange loop;
    const char* voices;
  } cases[] = {{6, 2, {}, "0-2 6-8 "}, {0, 3, {}, "0-3 "}, {0, 0.3, {0, 4}, "0-4 "}};
  for (const auto& [from, to, loop, voices] : cases) {
    for (const double hz : {300., 311., 322.25}) {
      voice = [hz](int64_t frame) { return 0.5 * std::sin(2 * std::numbers::pi * hz * frame / kRate); };
      Install(8, loop);
      Desk().SetMidiSequencerTransport(false, from);
      Play(0.1);
      Click(SongButton::kRecord);
      PlayUntil(from + 1.5);
      PlayUntil(to);
      Stop();
      ASSERT_EQ(Rounded(Song()), voices);
      Project song = Song();  // the first track is only heard by sidechains
      // The clips are moved and not copied, and the new track is complete before push_back may
      // move the old ones in memory.
      song.audioTracks.push_back({.name = "Heard", .items = std::exchange(song.audioTracks[0].items, {})});
      for (const Item& clip : song.audioTracks[1].items)
        ASSERT_TRUE(Desk().GetAudioTrackSampleBuffer(clip.samplePath));
      ASSERT_NE(Desk().UpdateMidiSequencerProject(song, 0), 0u);
      Desk().SetMidiSequencerTransport(true, from + 1);
      const Sound heard = open.Play(2);
      // Neighbouring samples of a sine differ by at most peak * 2 * pi * hz / rate. For a peak of
      // 0.5 and 300 Hz at 48000 frames a second that is about 0.02; a click would jump further
      // than the 1.3 times allowed.
      const double peak = heard.Peak(10000, 20000), step = peak * 2 * std::numbers::pi * hz / kRate;
      double largest = 0;
      // The first 10000 frames are left out, as playback sets in there in the middle of a tone.
      for (size_t i = 10000; i < heard.left.size(); ++i)
        largest = std::max(largest, std::fabs(heard.left[i] - heard.left[i - 1]));
      EXPECT_LT(largest, 1.3 * step) << voices << hz;
      EXPECT_GT(peak, 0.4);
      // Playback began at 7, so the turn at 8 comes one beat later, around frame 24000. A fade
      // there would show as a dip in the peak.
      if (from == 6) {
        EXPECT_NEAR(heard.Peak(24000, 24200), peak, 0.02) << "nothing is heard of the turn";
      }
      Desk().SetMidiSequencerTransport(false, 0);
    }
  }
}

TEST_F(SongSungIn, ANewTempoLeavesWhatWasSungBeforeInTime) {
  // A hit on each beat.
  voice = [this](int64_t) { return std::fmod(Beat(), 1) < 0.05 && Beat() > 0.5 ? 0.5 : 0.0; };
  for (const double tempo : {60.0, 200.0}) {
    Install(16);
    // The case before has left its own tempo behind.
    Desk().SetMidiSeqTempo(120);
    Click(SongButton::kRecord);
    PlayUntil(4.5);
    Desk().SetMidiSeqTempo(tempo);
    PlayUntil(8.5);
    Stop();
    EXPECT_EQ(Rounded(Song()), "0-5 5-9 ");
    const Item clip = Song().audioTracks[0].items.at(0);
    const auto sound = Desk().GetAudioTrackSampleBuffer(clip.samplePath);
    ASSERT_TRUE(sound);
    const double perBeat = sound->sampleRate * 60 / Desk().GetMidiSeqTempo();
    for (int beat = 1; beat <= 4; ++beat) {
      // Offset and rate count in beats of the present tempo. Sung at 120 and played at 60, a beat
      // has twice the frames, so the clip's rate must be a half for the same frame to be met. The
      // 0.025 aims at the middle of a hit, which lasts 0.05 beats.
      const double frame = (clip.sourceOffset + (beat + 0.025 - clip.start) * clip.rate) * perBeat;
      EXPECT_GT(sound->left.at(static_cast<size_t>(frame)), 0.4) << tempo << " " << beat;
    }
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
  }
}

}  // namespace
}  // namespace editor
