/*
 * Checks how pressed keys turn into held notes when a chord is recorded and played from one key,
 * when one key replaces another, and under hold. Keys and switches act while a buffer is played,
 * so the fixture's helpers play one before they look at the notes that a block holds. Where the
 * way from chord to chord matters, the level of single tones in the rendered sound is measured
 * instead.
 */
#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <set>

#include "instrument/core/performance/midi_dispatch.h"
#include "player/instrument_player.h"
#include "support/steady_clock.h"

using P = BlockParam;

namespace {

using N = std::vector<int>;

class Chords : public ::testing::Test {
 protected:
  // Moves the time on by 512 frames, so that waiting keys and switches have acted before the notes
  // are read. The tests expect the notes in ascending order.
  N Notes(int block = 0) {
    player.Play(512);
    N notes;
    ForEachNote(player.velmora->Block(block).HeldNotes(), [&](int note) { notes.push_back(note); });
    return notes;
  }
  // Keys are let go one by one, since a recording keeps them. The buffer before the stop lets the
  // last release arrive while the recording still runs. An empty list clears the chord.
  void Record(const N& keys) {
    player.velmora->StartChordRecording();
    for (const int key : keys) {
      player.Press(key);
      player.Play(512);
      player.Release(key);
    }
    player.Play(512);
    player.velmora->StopChordRecording();
    player.Play(512);
  }
  // Amplitude of a tone, in dB.
  static double Tone(const Sound& sound, double key, int64_t from, int64_t to) {
    const double hertz = 440 * std::exp2((key - 69) / 12);
    std::complex<double> sum = 0;
    for (int64_t i = from; i < to; ++i) {
      const double window = 1 - std::cos(2 * std::numbers::pi * static_cast<double>(i - from) / (to - from));
      sum += sound.left[i] * window * std::polar(1.0, -2 * std::numbers::pi * hertz * i / sound.sampleRate);
    }
    return 20 * std::log10(2 * std::abs(sum) / static_cast<double>(to - from) + 1e-9);
  }

  InstrumentPlayer player;
};

TEST_F(Chords, ARecordingKeepsKeysUntilTheyArePressedAgain) {
  Velmora& velmora = *player.velmora;
  player.Press(40);
  player.Play(512);
  velmora.StartChordRecording();
  player.Release(40);
  for (const int key : {45, 52, 57}) player.Press(key), player.Release(key);
  // Key 40 was down before the recording began and belongs to it, although it has been released
  // since.
  EXPECT_EQ(Notes(), N({40, 45, 52, 57}));
  EXPECT_TRUE(velmora.IsKeyVisuallyPressed(52));
  player.Press(40);
  player.Release(40);
  EXPECT_EQ(Notes(), N({45, 52, 57}));
  velmora.StopChordRecording();
  EXPECT_EQ(Notes(), N());
  // Kept as distances from the lowest key: 45, 52, 57 become 0, 7, 12.
  EXPECT_EQ(velmora.mModes.keys.chord, N({0, 7, 12}));
  EXPECT_TRUE(velmora.mModes.keys.chordMode);

  player.Press(60);
  EXPECT_EQ(Notes(), N({60, 67, 72}));
  EXPECT_TRUE(velmora.IsChordRootKeyHeld(60));
  EXPECT_TRUE(velmora.IsChordVoiceKeyHeld(67));
  EXPECT_FALSE(velmora.IsChordVoiceKeyHeld(60));
  velmora.SetChordModeActive(false);
  EXPECT_EQ(Notes(), N());

  Record({});
  EXPECT_TRUE(velmora.mModes.keys.chord.empty());
  EXPECT_FALSE(velmora.mModes.keys.chordMode);
}

// One finger plays chords that melt into each other.
TEST_F(Chords, AnArpeggiatorPlaysTheWholeChordAlsoInLegato) {
  Record({60, 64, 67});
  player.Turn(0, P::kLegato, 1);
  player.Turn(0, P::kArpOn, 1);
  player.Press(60, player.now);
  std::set<int> played;
  for (int i = 0; i < 300; ++i) {
    for (const int note : Notes()) played.insert(note);
  }
  EXPECT_EQ(played, std::set<int>({60, 64, 67}));
}

TEST_F(Chords, OneKeyFlipsFromChordToChord) {
  Velmora& velmora = *player.velmora;
  Record({57, 60, 64});
  EXPECT_EQ(velmora.mModes.keys.chord, N({0, 3, 7}));
  velmora.SetScale(9, 2);  // A natural minor
  velmora.SetHoldOneKeyFlip(true);
  EXPECT_TRUE(velmora.ShouldFlipHeldKeys());
  player.Turn(0, P::kSmartGlide, 1);
  player.Turn(0, P::kRelease, 1);
  player.Turn(0, P::kAttack, 200);
  player.Turn(0, P::kGlissando, 1000);
  player.Press(57);
  EXPECT_EQ(Notes(), N({57, 60, 64}));
  const Sound before = player.Play(48000);

  player.Press(60);
  const Sound after = player.Play(48000);
  // 60 plus 0, 3, 7 would be 60, 63, 67, but 63 isn't in A minor and becomes 62. Note 60 is in
  // both chords; the other two glide.
  EXPECT_EQ(Notes(), N({60, 62, 67}));
  // With an attack of 200 ms, a restarted note would still be rising in these first 125 ms.
  EXPECT_NEAR(Tone(after, 60, 0, 6000), Tone(before, 60, 42000, 48000), 0.5) << "no new attack";
  // A quarter of the way from 57 to 62 and from 64 to 67, in Hertz.
  EXPECT_GT(Tone(after, 58.38, 9600, 14400), -20);
  EXPECT_LT(Tone(after, 62, 9600, 14400), -40);
  EXPECT_GT(Tone(after, 64.80, 9600, 14400), -20);
  EXPECT_LT(Tone(after, 67, 9600, 14400), -40);
  player.Release(57);
  EXPECT_EQ(Notes(), N({60, 62, 67}));
  player.Release(60);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Chords, UnderHoldOneKeyReplacesTheOthersAndHoldOffEndsAll) {
  Velmora& velmora = *player.velmora;
  player.Turn(1, P::kOscOn, 1);
  player.Turn(1, P::kLegato, 1);
  velmora.SetHold(true);
  for (const int key : {50, 55, 62})
    player.Press(key, player.now + key), player.Release(key, player.now + 100);
  EXPECT_EQ(Notes(), N({50, 55, 62}));
  velmora.SetHoldOneKeyFlip(true);
  // Of the three held keys, the one pressed last stays.
  EXPECT_EQ(Notes(), N({62}));
  player.Press(40);
  player.Release(40);
  EXPECT_EQ(Notes(), N({40}));
  EXPECT_EQ(Notes(1), N({40}));
  velmora.SetHoldOneKeyFlip(false);
  player.Press(45);
  EXPECT_EQ(Notes(), N({40, 45}));
  velmora.SetHold(false);
  EXPECT_EQ(Notes(), N());
  EXPECT_EQ(Notes(1), N());
}

TEST_F(Chords, OfADamagedChordOnlyTheImpossibleNotesAreLost) {
  // -5 and 200 are out of range and the second 7 is a duplicate. The rest is sorted.
  player.velmora->SetRecordedChord({12, -5, 7, 200, 7, 0}, true);
  EXPECT_EQ(player.velmora->mModes.keys.chord, N({0, 7, 12}));
  player.Press(120);
  // 120 + 12 would be 132, above the highest note 127, so that voice is left out.
  EXPECT_EQ(Notes(), N({120, 127}));
  player.velmora->SetRecordedChord({-1, 128}, true);
  // No usable note is left, so the mode stays off although it was asked for.
  EXPECT_FALSE(player.velmora->mModes.keys.chordMode);
  EXPECT_EQ(Notes(), N());
}

// Switches go the way of all changes: no buffer is lost to them.
TEST_F(Chords, HoldIsSwitchedWithoutAGapInTheSound) {
  const TestClock clock;  // the sound runs on, however long this machine stands still between two buffers
  player.Press(60);
  player.Play(4800);
  // Called for its side effect: holds of the lock during the set-up mustn't count at the end.
  player.velmora->mStateLock.TakeLongestHold();
  for (int i = 0; i < 20; ++i) {
    player.velmora->SetHold(i % 2 == 0);
    player.velmora->SetChordModeActive(i % 3 == 0);
    if (i % 2) player.Press(60);
    EXPECT_GT(player.Play(512).Peak(), 0.05) << i;
  }
  EXPECT_EQ(player.velmora->mStateLock.TakeLongestHold(), 0);
}

}  // namespace
