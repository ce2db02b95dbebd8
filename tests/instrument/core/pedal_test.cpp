// The sustain pedal as a third hand: it keeps the keys that the fingers let go, whatever plays them.

#include <gtest/gtest.h>

#include <numeric>
#include <set>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "support/dsp/sync_steps.h"

using iplug::IMidiMsg;
using velmora_seq::MakeNote;
using P = BlockParam;

namespace {

using N = std::vector<int>;

// Adds strokes, foot and ears to the song fixture. Tests judge by two things: which notes a block
// holds, and the samples that Play returns.
class Pedal : public SongPlayed {
 protected:
  void Foot(bool down, int64_t at = 0) {
    player.Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, down ? 127 : 0), at);
  }
  // A short stroke of all these keys; gives what is heard from then on.
  Sound Strike(const N& keys, int64_t frames = 4800) {
    // All keys go down on the same frame and come up 600 frames later. Both are sent before Play,
    // so the sound starts with the stroke, and with the default length the fingers are long gone
    // at its end.
    for (const int key : keys) player.Press(key, player.now), player.Release(key, player.now + 600);
    return player.Play(frames);
  }
  // Tells what the block holds, by finger, pedal or hold, even if the note has already died away.
  // The tests compare whole lists, so the order counts too.
  N Notes(int block = 0) {
    N notes;
    ForEachNote(velmora.Block(block).HeldNotes(), [&](int note) { notes.push_back(note); });
    return notes;
  }
  // A note that has died away after 50 ms, though its key is down.
  void Pluck(int block = 0) {
    player.Turn(block, P::kAttack, 0);
    player.Turn(block, P::kDecay, 20);
    player.Turn(block, P::kSustain, 0);
    player.Turn(block, P::kRelease, 20);
  }
  // Empties the queue, so a second call gives what came after the first. Other messages, such as
  // those of the pedal, are dropped here.
  std::vector<IMidiMsg> Recorded() {
    std::vector<IMidiMsg> notes;
    MidiSequencerInput input;
    while (velmora.Song().ReadMidiSequencerInput(input)) {
      if (input.msg.IsNoteOn() || input.msg.IsNoteOff()) notes.push_back(input.msg);
    }
    return notes;
  }
};

TEST_F(Pedal, KeepsAChordUnderAnyNumberOfStrokes) {
  PlayShortNotes();
  for (const bool song : {false, true}) {
    // The second round uses the mask under which IsHeardInWhatIsRecorded reads its notes; the
    // pedal has to do the same in both.
    velmora.Song().SetMidiSequencerInputMask(song ? 1 : -1);
    Foot(true);
    Strike({48, 52, 55});
    std::vector<double> power;
    for (int i = 0; i < 20; ++i) {
      const Sound sound = Strike({72});
      power.push_back(std::inner_product(sound.left.begin(), sound.left.end(), sound.left.begin(), 0.0));
    }
    // If the pedal kept a further voice for each stroke of 72, the power would grow from stroke to
    // stroke. The second stroke is the measure because the first one has no older 72 below it.
    EXPECT_NEAR(power[19], power[1], 0.1 * power[1]);
    EXPECT_EQ(Notes(), (N{48, 52, 55, 72}));
    // Held by the pedal isn't pressed by a finger: the note is in Notes(), but its key is shown as
    // up.
    EXPECT_FALSE(velmora.IsKeyVisuallyPressed(72));
    Foot(false);
    player.Play(512);
    EXPECT_EQ(Notes(), N());
    // Looks at the last 6000 of 96000 frames, when the releases are over. A voice that was left
    // hanging would show here.
    EXPECT_LT(player.Play(96000).Peak(90000, 96000), 1e-5);
  }
}

TEST_F(Pedal, LetsEveryStrokeInLegatoHaveItsAttack) {
  player.Turn(0, P::kLegato, 1);
  Pluck();
  Foot(true);
  // The note has no sustain, so it has died before the next stroke, and a peak in the first 2000
  // frames proves a new attack. 64 comes twice because the same key has to be struck again as
  // well.
  for (const int key : {60, 64, 64, 67, 60}) {
    EXPECT_GT(Strike({key}, 9600).Peak(0, 2000), 0.1) << key;
    EXPECT_EQ(Notes(), N({key}));
  }
  // Overlapping fingers slide, as they do without the pedal.
  player.Press(62, player.now);
  player.Play(9600);
  player.Press(65, player.now);
  // The voice of 62 has died away, and a slide to 65 doesn't strike it again, so near silence is
  // right here.
  EXPECT_LT(player.Play(9600).Peak(), 0.01);
  EXPECT_EQ(Notes(), N({65}));
  player.Release(62, player.now);
  player.Release(65, player.now + 10);
  player.Play(4800);
  // The pedal keeps the note that sounded last and doesn't go back to 62, though that key was
  // under it too.
  EXPECT_EQ(Notes(), N({65}));
  Foot(false);
  player.Play(4800);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Pedal, HandsToHoldWhatSoundsInLegato) {
  player.Turn(0, P::kLegato, 1);
  Foot(true);
  for (const int key : {60, 64, 67}) Strike({key});
  // Hold has to come on before the foot goes up, or there would be nothing left to hand over. Of
  // the three keys struck it takes 67, the one that sounds.
  velmora.SetHold(true);
  Foot(false);
  player.Play(512);
  EXPECT_EQ(Notes(), N({67}));
  Strike({60});
  EXPECT_EQ(Notes(), N({60})) << "the first press sounds";
  Strike({60});
  // With hold on, a second stroke of a key takes it out again. 67 was still held beneath 60, so it
  // comes back.
  EXPECT_EQ(Notes(), N({67}));
  velmora.SetHold(false);
  player.Play(512);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Pedal, LetsNoNoteGlideWithoutAFinger) {
  player.Turn(0, P::kGlissando, 500);
  player.Turn(0, P::kSustain, 0);
  player.Turn(0, P::kDecay, 50);
  Foot(true);
  Strike({57}, 48000);
  // Key 69 is 440 Hz and 57 is 220 Hz. The pedal still keeps 57, but with a glide from there the
  // pitch would be well below 440 in these first frames.
  EXPECT_NEAR(Strike({69}, 9600).Frequency(100, 2000), 440, 3);
  player.Press(57, player.now);
  player.Play(9600);
  player.Press(69, player.now);
  player.Play(512);
  EXPECT_EQ(Notes(), (N{57, 69}));
}

TEST_F(Pedal, LetsAnArpeggioRestWhereItRests) {
  player.Turn(0, P::kArpOn, 1);
  player.Turn(0, P::kRelease, 1);
  // Steps with an even index are open for half their length, the others are rests. A pedal that
  // kept the arpeggio's own notes would fill these gaps.
  for (int step = 0; step < 16; ++step) player.Turn(0, P::kArpGate + step, step % 2 ? 0 : 0.5);
  const auto levels = [&](bool foot) {
    // Both runs have to begin from the same silence and a new start of the song, since their
    // samples are compared frame by frame.
    player.Play(48000);
    velmora.Panic();
    player.Play(1000);
    Start();
    if (foot) Foot(true, player.now);
    player.Press(48, player.now);
    player.Press(55, player.now);
    // By foot the fingers leave after 300 frames and the pedal has the chord; by hand the keys
    // stay down until the sound is taken.
    if (foot) player.Release(48, player.now + 300), player.Release(55, player.now + 300);
    const Sound sound = player.Play(96000);
    Foot(false);
    player.Release(48);
    player.Release(55);
    player.Play(100);
    Stop();
    return sound.left;
  };
  const std::vector<double> byFoot = levels(true), byHand = levels(false);
  double apart = 0;
  for (size_t i = 0; i < byFoot.size(); ++i) apart = std::max(apart, std::fabs(byFoot[i] - byHand[i]));
  EXPECT_LT(apart, 0.01);
}

TEST_F(Pedal, HandsItsKeysToAnArpeggiatorAndToHold) {
  Foot(true);
  Strike({60, 64, 67});
  player.Turn(0, P::kArpOn, 1);
  N heard;
  for (int i = 0; i < 200; ++i) {
    player.Play(480);
    for (const int note : Notes()) {
      // Notes are looked at every 480 frames, and one that still sounds is not added again. So the
      // list grows when the arpeggio moves on.
      if (heard.empty() || heard.back() != note) heard.push_back(note);
    }
  }
  EXPECT_GE(heard.size(), 3u);
  EXPECT_EQ(std::set<int>(heard.begin(), heard.end()), (std::set<int>{60, 64, 67}));
  player.Turn(0, P::kArpOn, 0);
  player.Play(512);
  velmora.SetHold(true);
  Foot(false);
  player.Play(512);
  EXPECT_EQ(Notes(), (N{60, 64, 67}));
  // The way back: the foot is down before hold ends, so the three keys pass from hold to the pedal
  // without a gap.
  Foot(true);
  player.Play(512);
  velmora.SetHold(false);
  player.Play(512);
  EXPECT_EQ(Notes(), (N{60, 64, 67}));
  Foot(false);
  player.Play(512);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Pedal, LeavesTheSongAlone) {
  PlayShortNotes();
  Pluck();
  Install(SongWith({MakeNote(1, 0.5f, 60), MakeNote(2, 0.5f, 62)}));
  Start();
  Foot(true);
  player.Press(60, 1000);
  player.Release(60, 2000);
  const Sound sound = player.Play(48000);
  // The finger's stroke began at frame 1000 and, plucked, is silent by now. What is heard from
  // 24000 on is the song's 60.
  EXPECT_GT(sound.Peak(24000, 25000), 0.1) << "its own note is struck, though the pedal keeps the key";
  player.Play(24000);
  // The song's 62 ended by itself: the pedal keeps keys, not the notes of the song.
  EXPECT_EQ(Notes(), N({60}));
  Foot(false);
  player.Play(512);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Pedal, IsHeardInWhatIsRecorded) {
  velmora.Song().SetMidiSequencerInputMask(1);
  Foot(true);
  Strike({60});
  // Just the note-on: lifting the finger doesn't end the note while the foot is down, so no
  // note-off is recorded yet.
  EXPECT_EQ(Recorded().size(), 1u);
  player.Press(60, player.now, 90, 3);
  player.Release(60, player.now + 100, 3);
  player.Play(4800);
  std::vector<IMidiMsg> notes = Recorded();
  ASSERT_EQ(notes.size(), 2u);
  // The same key on another channel takes the note over. The old one has to end first, or the
  // note-off would follow the new note-on.
  EXPECT_TRUE(notes[0].IsNoteOff() && notes[0].Channel() == 0);
  EXPECT_TRUE(notes[1].IsNoteOn() && notes[1].Channel() == 3);
  player.Turn(0, P::kLegato, 1);
  player.Play(512);
  Strike({64});
  notes = Recorded();
  ASSERT_EQ(notes.size(), 2u) << "in Legato one note follows another";
  EXPECT_EQ(notes[0].NoteNumber(), 60);
  Foot(false);
  player.Play(512);
  notes = Recorded();
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_TRUE(notes[0].IsNoteOff() && notes[0].NoteNumber() == 64);
}

// What ends together ends in the order of its presses.
TEST_F(Pedal, LetsASingleVoiceEndOnItsOwnNote) {
  player.Turn(GlobalParam::kPolyphony, 1);
  player.Turn(0, P::kRelease, 500);
  for (const bool hold : {false, true}) {
    if (hold) {
      velmora.SetHold(true);
    } else {
      Foot(true);
    }
    // With one voice 57 takes it from 69. If 57 were ended first, the voice would go back to 69
    // and fade out at 440 Hz; ended in order, it fades at 220 Hz. The long release leaves enough
    // tail to measure.
    Strike({69});
    Strike({57}, 24000);
    if (hold) {
      velmora.SetHold(false);
    } else {
      Foot(false);
    }
    EXPECT_NEAR(player.Play(9600).Frequency(500, 9600), 220, 1) << hold;
    player.Play(96000);
  }
}

TEST_F(Pedal, BelongsToTheControllersThatAResetBringsBack) {
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kModWheel, 100));
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kBreath, 100));
  Foot(true);
  Strike({60});
  // Makes sure that the wheel did arrive, as the zero below would prove nothing otherwise.
  EXPECT_GT(velmora.Block(0).mModWheelValue, 0.5);
  // Controller 121 is MIDI's Reset All Controllers. The pedal is one of them, so the note it keeps
  // has to end.
  player.Send(IMidiMsg::ControlChange(121, 0));
  player.Play(512);
  EXPECT_EQ(Notes(), N());
  EXPECT_EQ(velmora.Block(0).mModWheelValue, 0);
  EXPECT_EQ(velmora.Block(0).mBreathValue, 0);
}

}  // namespace
