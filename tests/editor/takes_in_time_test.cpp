/*
 * Plays keys, pedal and wheel at exact frames while the song records, and checks that the take
 * holds what was meant or heard. Hands are scheduled ahead by frame number, and running the clock
 * then carries them out, so strikes must be set before the run that covers them. Several tests
 * listen to the held notes during recording and again during playback, and compare the two. Others
 * look at the stored notes, at the transport or at a wheel.
 */
#include <gtest/gtest.h>

#include "editor/hands_on_time.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

using namespace velmora_seq;
using P = BlockParam;

// Both are counts of frames, so times can be added to the clock directly. The millisecond is a
// whole number of frames, rounded down if need be.
constexpr int kBeat = HandsOnTime::kBeat, kMillisecond = HandsOnTime::kRate / 1000;

// Held or just tapped, by a hand that is quicker than the buffer and the window.
TEST(TakesInTime, TheFirstChordIsInTheSongHoweverEarlyItComes) {
  for (const int buffer : {64, 1024}) {
    HandsOnTime hands(buffer);
    hands.OpenSong();
    hands.Desk().mSequencer.mPreCount = true;
    // Minus 20 means 20 ms behind the beat.
    for (const int early : {60, 20, 6, -20}) {
      for (const int length : {12, 70, 200}) {
        SCOPED_TRACE(std::to_string(early) + " ms early, for " + std::to_string(length) +
                     " ms, in buffers of " + std::to_string(buffer));
        // An empty project for each case, so that the notes of the one before are not counted.
        ASSERT_NE(hands.Desk().UpdateMidiSequencerProject({}, 0), 0u);
        hands.Run(kBeat / 4);
        hands.Click(SongButton::kRecord);
        // The count-in takes four beats, so this is the frame of the song's first beat. With 60 ms
        // early and 12 ms long, the first finger has let go 48 ms before the song begins and must
        // still be recorded.
        const int64_t one = hands.now + 4 * kBeat, from = one - early * kMillisecond;
        // Three fingers a millisecond apart, each with its own key and velocity, so a lost or
        // mixed-up note shows.
        for (int finger = 0; finger < 3; ++finger) {
          const int64_t down = from + finger * kMillisecond;
          hands.Strike(60 + 4 * finger, down, down + length * kMillisecond, 90 + finger);
        }
        hands.Run(6 * kBeat);
        hands.Click(SongButton::kPlay);
        hands.Run(kBeat / 4);
        const auto notes = hands.Notes();
        ASSERT_EQ(notes.size(), 3u);
        for (int finger = 0; finger < 3; ++finger) {
          // Exactly on the first beat, whether the finger came before or after it.
          EXPECT_EQ(notes[finger].beat, 0);
          EXPECT_EQ(notes[finger].key, 60 + 4 * finger);
          EXPECT_EQ(notes[finger].velocity, 90 + finger);
          EXPECT_GE(notes[finger].length, 0.25) << "of the grid";
        }
      }
    }
  }
}

// Fingers and the pedal let go of it a little after that, as in any legato.
TEST(TakesInTime, AnUpbeatThatIsBoundToTheFirstBeatAddsNothingToIt) {
  HandsOnTime hands;
  hands.OpenSong();
  hands.Desk().mSequencer.mPreCount = true;
  const auto press = [&](bool down, int64_t at) {
    hands.Send(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kSustain, down ? 127 : 0), at);
  };
  // A key held 40 ms into the beat, or by the pedal for 150 ms, counts as bound over and is left
  // out. Held for 300 ms, it becomes a note of its own.
  const struct {
    int finger, pedal;  // milliseconds behind the first beat
    size_t notes;
  } cases[] = {{40, 0, 1}, {-100, 150, 1}, {300, 0, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.finger) + ", pedal " + std::to_string(c.pedal));
    ASSERT_NE(hands.Desk().UpdateMidiSequencerProject({}, 0), 0u);
    hands.Run(kBeat / 4);
    hands.Click(SongButton::kRecord);
    const int64_t one = hands.now + 4 * kBeat;
    // The upbeat is struck half a beat before the song begins, still within the count-in.
    hands.Strike(55, one - kBeat / 2, one + c.finger * kMillisecond);
    if (c.pedal > 0) press(true, one - kBeat / 4);
    if (c.pedal > 0) press(false, one + c.pedal * kMillisecond);
    hands.Strike(60, one, one + kBeat);
    hands.Run(6 * kBeat);
    hands.Click(SongButton::kPlay);
    hands.Run(kBeat / 4);
    const auto notes = hands.Notes();
    ASSERT_EQ(notes.size(), c.notes);
    // The key on the beat must be there in each case, after the upbeat if that is kept.
    EXPECT_EQ(notes.back().key, 60);
  }
}

// A piece under HOLD, begun before the song was opened.
TEST(TakesInTime, KeysThatAreDownAlreadyAreRecordedAndWriteNothingElse) {
  HandsOnTime hands;
  Project song;
  song.tracks[0].items = {MakeItem(8, 4)};
  ASSERT_NE(hands.Desk().UpdateMidiSequencerProject(song, 0), 0u);
  hands.open.velmora.SetHold(true);
  // The fingers leave after 1000 frames; from then on HOLD alone keeps the keys sounding.
  for (const int key : {48, 55}) hands.Strike(key, hands.now, hands.now + 1000, 70);
  hands.Run(kBeat);
  hands.OpenSong();
  const uint32_t clip = hands.Editor().Tools().model.Song().tracks[0].items[0].identity;
  // A clip is selected on purpose: held keys must not be written into it just because the song is
  // opened.
  hands.Editor().Tools().model.selection.Choose({clip});
  hands.Run(kBeat);
  EXPECT_TRUE(hands.Notes().empty()) << "only REC takes them";
  hands.Click(SongButton::kRecord);
  hands.Run(2 * kBeat);
  hands.Click(SongButton::kPlay);
  hands.Run(kBeat);
  const auto notes = hands.Notes();
  ASSERT_EQ(notes.size(), 2u);
  EXPECT_EQ(notes[0].key, 48);
  EXPECT_EQ(notes[1].key, 55);
  // The keys were down before REC, so they start with the take at 0 and last for its two beats,
  // give or take about a quarter.
  for (const auto& note : notes) {
    EXPECT_EQ(note.beat, 0);
    EXPECT_NEAR(note.length, 2, 0.26);
  }
}

// Two chords around their beats: the take plays the notes that were heard, step by step. The second one joins
// keys that HOLD keeps, takes their place, is bound to the first one, also with a key that both have or
// finger by finger, or comes after it. The quick steps are those of a strum.
TEST(TakesInTime, AnArpeggioComesBackAsItWasHeard) {
  enum How { kHold, kFlip, kLegato, kShared, kWoven, kApart, kNear, kAtOnce, kApartWithoutGrid };
  // A late below zero means early. It moves the second chord, and the first one too unless HOLD
  // keeps it. Without a value for apart the fingers still come half a millisecond after one
  // another.
  struct Case {
    How how;
    int late;
    double steps = 4;  // in a beat
    int apart = 0;     // from finger to finger
  };
  const Case cases[] = {{kHold, -20},
                        {kHold, 0},
                        {kHold, 1},
                        {kHold, 40},
                        {kHold, 40, 24},
                        {kFlip, 20},
                        {kLegato, -20},
                        {kLegato, 20},
                        {kShared, -15},
                        {kShared, 0},
                        {kWoven, -25, 4, 10},
                        {kWoven, -15, 4, 6},
                        {kWoven, 15, 4, 4},
                        {kApart, 10},
                        {kApartWithoutGrid, -10},
                        {kApartWithoutGrid, 30},
                        {kHold, 0, 4, 10},
                        {kLegato, 0, 24, 5},
                        {kApart, -15, 4, 10},
                        {kApart, 40, 4, 10},
                        {kNear, 60},
                        {kAtOnce, -5},
                        {kAtOnce, 0},
                        {kAtOnce, 20},
                        {kApart, 0, 24, 10},
                        {kApartWithoutGrid, -10, 4, 10},
                        {kApartWithoutGrid, -30, 24}};
  for (const Case& c : cases) {
    SCOPED_TRACE(std::to_string(c.how) + ", " + std::to_string(c.late) + " ms late, " +
                 std::to_string(c.apart) + " ms apart, " + std::to_string(c.steps) + " steps");
    HandsOnTime hands;
    hands.OpenSong();
    const auto set = [&](int param, double value) {
      hands.open.velmora.SendParameterValueFromUI(BlockParamIndex(0, param), value);
    };
    set(P::kArpOn, 1);
    set(P::kArpRate, (c.steps == 4 ? 14.5 : 21.5) / 31.999);
    // Downwards, each finger would be the first one.
    if (c.apart > 0 && c.how != kWoven) set(P::kArpType, 1 / 9.0);
    const bool holds = c.how == kHold || c.how == kFlip;
    hands.open.velmora.SetHold(holds);
    hands.open.velmora.SetHoldOneKeyFlip(c.how == kFlip);
    // A right click on REC opens the menu in which the grid is switched off.
    if (c.how == kApartWithoutGrid) {
      const IRECT& box = hands.Editor().Tools().places.Of(SongButton::kRecord);
      hands.open.Window().Click(box.MidX(), box.MidY(), {.R = true});
      hands.open.Choose("No snap");
    }
    hands.Run(kBeat / 4);
    // The note that sounds in the middle of each step.
    const auto listen = [&] {
      // Finds the frame of beat 0 from the present place. If a beat had 24000 frames, beat 0.5 at
      // frame 30000 would give 18000.
      const int64_t start = hands.now - std::llround(hands.Beat() * kBeat);
      std::vector<int> heard;
      // Starts at beat 1 and ends before 4.5: with 4 steps in a beat these are steps 4 to 17, the
      // first heard at (4 + 0.6) / 4 = 1.15 beats. It must be called before that moment, as the
      // clock only runs forwards.
      for (double step = c.steps; step < 4.5 * c.steps; ++step) {
        hands.Run(start + std::llround((step + 0.6) / c.steps * kBeat) - hands.now);
        const auto notes = hands.open.velmora.Block(0).HeldNotes();
        // A step with no note or with several is kept as -1, so gaps and overlaps are compared
        // too. Otherwise the lowest set bit is the key.
        heard.push_back(notes.count() == 1 ? static_cast<int>(notes._Find_first()) : -1);
      }
      return heard;
    };
    hands.Click(SongButton::kRecord);
    const int64_t late = c.late * kMillisecond, apart = c.apart ? c.apart * kMillisecond : kMillisecond / 2;
    const int64_t start = hands.now - std::llround(hands.Beat() * kBeat);
    int64_t first = start + kBeat + (holds ? 0 : late), second = start + 2 * kBeat + late;
    const bool isBound = c.how == kLegato || c.how == kShared || c.how == kWoven;
    // Bound chords overlap the next one by a 32nd of a beat; a near one ends as much before it,
    // and the others leave a fifth of a beat free.
    int64_t end = isBound ? second + kBeat / 32 : second - kBeat / (c.how == kNear ? 32 : 5);
    // The first finger of the second chord falls on second + apart, because the loop adds before
    // it strikes.
    if (c.how == kAtOnce) end = second + apart;  // on the frame on which the next one begins
    std::vector<int> chord{48, 52, 55, 60};
    if (c.how == kFlip) chord = {60};
    if (c.how == kAtOnce) chord.pop_back();  // it is in the middle then
    for (const int key : chord) {
      // The shared key has to come up 25 ms before the second chord, or it could not be struck
      // again there.
      hands.Strike(key, first += apart, c.how == kShared && key == 60 ? second - 25 * kMillisecond : end);
      // Each finger lets go 9 ms before the one struck ahead of it, so the old chord thins out
      // while the new one is building up.
      if (c.how == kWoven) end -= 9 * kMillisecond;
    }
    for (const int key : c.how == kFlip ? std::vector{65} : std::vector{50, 57, c.how == kShared ? 60 : 65})
      hands.Strike(key, second += apart, start + 6 * kBeat);
    // Listening is what moves the clock through the take, so all strikes have to be scheduled by
    // now.
    const auto live = listen();
    hands.Run(kBeat);
    hands.Click(SongButton::kPlay);
    // HOLD goes off before playback, so that no kept key sounds along with the recorded ones.
    hands.open.velmora.SetHold(false);
    hands.Run(2 * kBeat);
    // Notes must stand close to whole beats. The margin is widest with 24 steps, smaller for early
    // playing, and nearly nothing otherwise.
    for (const auto& note : hands.Notes())
      EXPECT_NEAR(note.beat, std::round(note.beat), c.steps > 4 ? 0.2 : c.late < 0 ? 0.05 : 0.004);
    hands.Desk().SetMidiSequencerTransport(true, 0);
    hands.Run(256);
    // Step by step the same keys and the same gaps, not merely the same set of notes.
    EXPECT_EQ(listen(), live);
  }
}

// Each finger counts there, though the grid moves all of them to the beat.
TEST(TakesInTime, AChordThatMakesTheStepsItselfComesBackAsItWasHeard) {
  for (const auto& [param, value] : {std::pair<int, double>{P::kArpRetrig, 1}, {P::kArpKeyStart, 1}}) {
    for (const int late : {-20, 15}) {
      SCOPED_TRACE(std::to_string(param) + ", " + std::to_string(late) + " ms late");
      HandsOnTime hands;
      hands.OpenSong();
      hands.open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::kArpOn), 1);
      hands.open.velmora.SendParameterValueFromUI(BlockParamIndex(0, param), value);
      hands.Run(kBeat / 4);
      const auto listen = [&] {
        const int64_t start = hands.now - std::llround(hands.Beat() * kBeat);
        std::vector<std::bitset<128>> heard;
        // Eight looks, from 1.15 to 2.9 beats, which cover both chords. Here whole sets of held
        // notes are kept, as more than one may sound.
        for (double beat = 1.15; beat < 3; beat += 0.25) {
          hands.Run(start + std::llround(beat * kBeat) - hands.now);
          heard.push_back(hands.open.velmora.Block(0).HeldNotes());
        }
        return heard;
      };
      hands.Click(SongButton::kRecord);
      const int64_t start = hands.now - std::llround(hands.Beat() * kBeat);
      for (int beat = 1; beat < 3; ++beat) {
        int64_t at = start + beat * kBeat + late * kMillisecond;
        // Neither upwards nor downwards, and 6 ms apart, so the order of the fingers can be told
        // from the order of the keys. The second chord lies a semitone higher than the first.
        for (const int key : {67, 60, 64}) {
          hands.Strike(key + beat, at, at + kBeat * 3 / 4);
          at += 6 * kMillisecond;
        }
      }
      const auto live = listen();
      // Without a sound here, two silent lists would agree and prove nothing.
      EXPECT_TRUE(live[0].any());
      hands.Run(kBeat);
      hands.Click(SongButton::kPlay);
      hands.Run(2 * kBeat);
      hands.Desk().SetMidiSequencerTransport(true, 0);
      hands.Run(256);
      EXPECT_EQ(listen(), live);
    }
  }
}

// Space or PLAY, before the song has begun.
TEST(TakesInTime, PlayCallsACountInOff) {
  // Stopping within the count-in must leave nothing behind that starts later.
  HandsOnTime hands;
  hands.OpenSong();
  hands.Desk().mSequencer.mPreCount = true;
  for (const bool space : {false, true}) {
    hands.Click(SongButton::kRecord);
    hands.Run(kBeat);
    ASSERT_TRUE(hands.Desk().mSequencer.mCountInActive);
    if (space) {
      hands.open.Window().Key(iplug::kVK_SPACE);
    } else {
      hands.Click(SongButton::kPlay);
    }
    // Six beats are more than what is left of the count-in, so a start that was merely put off
    // would show.
    hands.Run(6 * kBeat);
    EXPECT_FALSE(hands.IsPlaying());
    EXPECT_FALSE(hands.Desk().mSequencer.mSeqRecording);
    EXPECT_FALSE(hands.Editor().Tools().model.IsRecording());
  }
}

// Accents come with each bar, also where the song begins anew.
TEST(TakesInTime, AWheelThatIsLetGoRightBeforeAKnobStaysAtRest) {
  constexpr int kCutoff = BlockParamIndex(0, P::kCutoff);
  HandsOnTime hands;
  Velmora& velmora = hands.open.velmora;
  hands.OpenSong();
  hands.Desk().SetOscParamRecordActive(0, true);
  hands.Run(kBeat / 2);
  // The time between the wheel's return and the release of the knob: 0, 4, 8, 12 and 16 ms.
  for (int late = 0; late < 20; late += 4) {
    hands.Send(iplug::IMidiMsg::PitchWheel(0.5), hands.now);
    // The knob is held from here until the matching end call, and the wheel returns to rest in
    // between.
    velmora.BeginInformHostOfParamChangeFromUI(kCutoff);
    velmora.SendParameterValueFromUI(kCutoff, 0.3);
    hands.Run(kBeat);
    EXPECT_NEAR(velmora.Block(0).mPitchBendValue, 0.5, 0.001);
    hands.Send(iplug::IMidiMsg::PitchWheel(0), hands.now);
    hands.Run(late * kMillisecond);
    velmora.EndInformHostOfParamChangeFromUI(kCutoff);
    hands.Run(kBeat / 2);
    // After the release, half a beat passes in which an older bend could come back from the
    // recording.
    EXPECT_EQ(velmora.Block(0).mPitchBendValue, 0) << late;
  }
}

TEST(TakesInTime, AWaltzGoesRoundEvenly) {
  HandsOnTime hands;
  hands.OpenSong();
  for (const auto& [beats, unit] : {std::pair{3, 4}, {7, 8}}) {
    hands.Desk().SetMidiSeqTimeSignature(beats, unit);
    hands.Run(kBeat);
    // Bars are measured in quarter notes: 3/4 gives 3 and 7/8 gives 3.5, so four bars make 12 and
    // 14 beats.
    const double bar = beats * 4.0 / unit, length = hands.Song().length;
    EXPECT_EQ(length, 4 * bar);
    hands.Click(SongButton::kPlay);
    const int64_t start = hands.now;
    hands.Run(static_cast<int64_t>((length + 1) * kBeat));
    // After one beat more than the length, the place must be the time played less one whole round,
    // which is 1. A turn that lost or added a few frames would show here.
    EXPECT_NEAR(hands.Beat(), (hands.now - start) / double{kBeat} - length, 0.001);
    hands.Click(SongButton::kPlay);
    hands.Run(kBeat);
  }
}

}  // namespace
}  // namespace editor
