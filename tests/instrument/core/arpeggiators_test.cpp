/*
 * Tests the arpeggiators by ear: keys are pressed or a song is run, sound is rendered, and the
 * notes are read back from the samples. SetUpBlock makes a block play short tones with gaps
 * between them; Play renders a stretch and returns the notes that Find cuts out at the silences
 * and Key measures. They are compared by frame and key number, at 48000 frames a second. Some
 * tests look at held notes or raw samples instead.
 */
#include <gtest/gtest.h>

#include "allocations.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/sequencer/songs.h"
#include "player/instrument_player.h"
#include "support/dsp/sync_steps.h"
#include "support/random.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

// Plays short sines, so that each note can be found in the sound of its block.
class Arpeggiators : public ::testing::Test {
 protected:
  struct Note {
    int64_t frame;
    int key;
    bool operator==(const Note&) const = default;
  };
  using Notes = std::vector<Note>;

  void SetUpBlock(InstrumentPlayer& player, int block, double beats = 0.125) {
    player.Turn(block, P::kOscOn, 1);
    player.Turn(block, P::kAttack, 0.001);
    player.Turn(block, P::kRelease, 0.1);
    player.Turn(block, P::kVolume, 100);
    player.Turn(block, P::kArpOn, 1);
    // Searches for the rate that gives the wanted step: places from 0 to 1 are tried, and each one
    // that SyncStepAt maps to exactly this length sets 0.1 * 1000^place, so the last match stays.
    // A length that matches none leaves the rate as it was.
    for (double place = 0; place <= 1; place += 0.01) {
      if (SyncStepAt(place).beats == beats) player.Turn(block, P::kArpRate, 0.1 * std::pow(1000, place));
    }
    for (int step = 0; step < 16; ++step) player.Turn(block, P::kArpGate + step, 0.5);
  }

  // What a block plays in the next frames.
  static Notes Play(InstrumentPlayer& player, int64_t frames, int buffer, const std::vector<int>& blocks,
                    std::vector<Notes>* all = nullptr) {
    // Renders in buffers and shortens the last one, so 15000 frames at 441 are 34 full buffers and
    // one of 6. Frames in the result count from the start of this call. The notes of the first
    // block are returned, so blocks must not be empty; all gets one list per block, in the given
    // order.
    std::vector<std::vector<float>> sounds(blocks.size());
    for (const int64_t end = player.now + frames; player.now < end;) {
      const int n = static_cast<int>(std::min<int64_t>(buffer, end - player.now));
      player.Play(n);
      for (size_t i = 0; i < blocks.size(); ++i) {
        const float* row = player.velmora->Engine().synth.Output(blocks[i], 0);
        sounds[i].insert(sounds[i].end(), row, row + n);
      }
    }
    std::vector<Notes> notes;
    for (const auto& sound : sounds) notes.push_back(Find(sound));
    if (all) *all = notes;
    return notes[0];
  }
  // A note starts at a sample other than zero after at least 100 zeros, so a single zero within a
  // sine does not split it. The count starts at 100, so a note on frame 0 is found too.
  static Notes Find(const std::vector<float>& sound) {
    Notes notes;
    constexpr int kSilence = 100;
    int silent = kSilence;
    for (size_t i = 0; i < sound.size(); ++i) {
      if (sound[i] != 0 && silent >= kSilence) notes.push_back({static_cast<int64_t>(i), Key(sound, i)});
      silent = sound[i] == 0 ? silent + 1 : 0;
    }
    return notes;
  }
  // Counts rising zero crossings and places each between two samples by a straight line: -0.01 at
  // 99 and 0.03 at 100 cross at 99.25. Ten periods over 1091 frames are about 440 Hz, key 69. The
  // count begins at -1, since the first crossing just marks the start; fewer than two crossings
  // give -1.
  static int Key(const std::vector<float>& sound, size_t from) {
    double first = -1, last = -1;
    int periods = -1;
    for (size_t i = from + 20; i + 1 < sound.size() && sound[i] != 0; ++i) {
      if (!(sound[i - 1] < 0 && sound[i] >= 0)) continue;
      last = static_cast<double>(i) - sound[i] / (sound[i] - sound[i - 1]);
      if (++periods == 0) first = last;
    }
    return periods > 0
               ? static_cast<int>(std::lround(69 + 12 * std::log2(48000 * periods / (last - first) / 440)))
               : -1;
  }
};

TEST_F(Arpeggiators, StepsLieOnTheBeatsOfTheSong) {
  for (const int buffer : {64, 441, 1024}) {
    InstrumentPlayer player(buffer);
    SetUpBlock(player, 0);
    player.velmora->Song().SetMidiSeqTempo(90);
    for (const int key : {62, 48, 55}) player.Press(key);
    // Runs one and a quarter steps first, so that the start of the song has to bring the steps
    // back to 0. At 90 beats a minute a beat has 32000 frames and an eighth of it 4000. The swing
    // below moves every second step 1200 later.
    Play(player, 5000, buffer, {0});
    player.velmora->Song().SetMidiSequencerTransport(true, 0);
    EXPECT_EQ(Play(player, 15000, buffer, {0}), (Notes{{0, 48}, {4000, 55}, {8000, 62}, {12000, 48}}))
        << buffer;
    player.Turn(0, P::kArpSwing, 50);
    player.velmora->Song().SetMidiSequencerTransport(true, 0);
    EXPECT_EQ(Play(player, 15000, buffer, {0}), (Notes{{0, 48}, {5200, 55}, {8000, 62}, {13200, 48}}))
        << buffer;
  }
}

TEST_F(Arpeggiators, HeldKeysAreCarriedOverAtOnceWithTheBlocksThatFollow) {
  InstrumentPlayer player(256);
  for (const int b : {0, 1}) {
    SetUpBlock(player, b, 4);
    player.Turn(b, P::kArpOn, 0);
  }
  // Block 1 follows block 0, so the switch of block 0 counts for both. One held note instead of
  // three shows that the arpeggiator runs.
  player.velmora->SetArpSource(1, 0);
  for (const int key : {60, 64, 67}) player.Press(key);
  player.Play(20000);
  const auto notes = [&](int b) { return player.velmora->Block(b).HeldNotes().count(); };
  EXPECT_EQ(notes(0), 3u);
  player.Turn(0, P::kArpOn, 1);
  EXPECT_TRUE(player.velmora->BlockSwitch(1, P::kArpOn));
  player.Play(256);
  for (const int b : {0, 1}) EXPECT_EQ(notes(b), 1u) << b;
  player.Turn(0, P::kArpOn, 0);
  player.Play(256);
  for (const int b : {0, 1}) EXPECT_EQ(notes(b), 3u) << b;
  player.Turn(1, P::kArpOn, 1);
  EXPECT_FALSE(player.velmora->BlockSwitch(1, P::kArpOn)) << "it follows the other one";
  for (const int key : {60, 64, 67}) player.Release(key);
  player.Play(256);
  for (const int b : {0, 1}) EXPECT_EQ(notes(b), 0u) << b;
}

TEST_F(Arpeggiators, AChainPlaysThePatternOfItsLastBlock) {
  InstrumentPlayer player(300);
  const std::vector<int> blocks = {2, 4, 5};
  for (const int b : blocks) {
    SetUpBlock(player, b, 0.25);
    player.Turn(b, P::kArpType, b);
    // Each has keys of its own.
    player.Turn(b, P::kSplitOn, 1);
    player.Turn(b, P::kSplitLow, 20 * b);
    player.Turn(b, P::kSplitHigh, 20 * b + 19);
  }
  player.Turn(5, P::kArpType, 1);  // Down
  player.Turn(5, P::kArpPitch + 1, 2);
  player.Turn(5, P::kArpGate + 3, 0);
  // 4 follows 2 and 2 follows 5, so 5 leads all three, and the types that 2 and 4 have of their
  // own must not be heard.
  player.velmora->SetArpSource(4, 2);
  player.velmora->SetArpSource(2, 5);
  EXPECT_EQ(player.velmora->GetArpMidiSource(4), 5);
  player.Play(2500);
  for (const int b : blocks) {
    for (const int key : {0, 4, 7}) player.Press(20 * b + key);
  }
  std::vector<Notes> notes;
  Play(player, 60000, 300, blocks, &notes);
  ASSERT_GE(notes[2].size(), 7u);
  for (size_t i = 0; i < 2; ++i) {
    ASSERT_EQ(notes[i].size(), notes[2].size()) << blocks[i];
    for (size_t n = 0; n < notes[2].size(); ++n) {
      EXPECT_EQ(notes[i][n].frame, notes[2][n].frame) << blocks[i];
      EXPECT_EQ(notes[i][n].key - 20 * blocks[i], notes[2][n].key - 100) << blocks[i];
    }
  }
  // Block 5 goes down through 107, 104 and 100. The first note falls on step 1 and is raised to
  // 109, and step 2 gives 104, so -5. Step 3 is silent in place of 100, and step 4 gives 107, so
  // -2.
  const auto interval = [&](int n) { return notes[2][n].key - notes[2][0].key; };
  EXPECT_EQ(interval(1), -5);  // the first one fell on the raised step
  EXPECT_EQ(interval(2), -2);  // the lowest one on the rest

  player.velmora->SetArpSource(5, 4);  // a circle
  for (const int b : blocks) EXPECT_EQ(player.velmora->GetArpMidiSource(b), 2);
  player.velmora->SetArpSource(2, -1);
  player.Play(1000);
  EXPECT_EQ(player.velmora->Block(2).HeldNotes().count() + player.velmora->Block(4).HeldNotes().count(), 2u);
}

// With equal keys those that follow each other sound alike, whenever the keys come.
TEST_F(Arpeggiators, FollowersPlayWhatTheirLeadersPlay) {
  // The remainder by 3 sets kArpRetrig, and the quotient picks plain, key start, type 7 or type 5.
  // Mode 8 is type 7 with kArpRetrig 2.
  for (int mode = 0; mode < 12; ++mode) {
    InstrumentPlayer player(441);
    for (const int b : {0, 1}) {
      SetUpBlock(player, b, 0.25);
      player.Turn(b, P::kRetrigger, 1);
      player.Turn(b, P::kArpRetrig, mode % 3);
      player.Turn(b, P::kArpKeyStart, mode / 3 == 1);
      player.Turn(b, P::kArpType, mode / 3 == 2 ? 7 : mode / 3 == 3 ? 5 : 0);
    }
    player.velmora->SetArpSource(1, 0);
    player.Play(1000);
    Random random(static_cast<uint64_t>(mode));
    int64_t at = player.now;
    for (int i = 0; i < 60; ++i) {
      const int key = 40 + random.Below(30);
      at += random.Below(2) ? random.Below(500) : random.Below(6000);
      player.Press(key, at);
      player.Release(key, at + 1 + random.Below(9000));
    }
    double loudest = 0, apart = 0;
    while (player.now < 240000) {
      player.Play(441);
      for (int i = 0; i < 441; ++i) {
        const float leader = player.velmora->Engine().synth.Output(0, 0)[i];
        const float follower = player.velmora->Engine().synth.Output(1, 0)[i];
        loudest = std::max<double>(loudest, std::fabs(leader));
        apart = std::max<double>(apart, std::fabs(leader - follower));
      }
    }
    // Two silent blocks would also be equal, so the leader has to be heard.
    EXPECT_GT(loudest, 0.1) << mode;
    EXPECT_LT(apart, 1e-5) << mode;
  }
}

// Across a split keyboard, also when the song plays both hands.
TEST_F(Arpeggiators, AHandThatEntersLeavesTheOtherOneItsTurn) {
  // Block 0 has the keys up to 59, block 1 those from 60 to 127. Both tracks hold the same chord,
  // and with enters a low 50 comes in at beat 0.9, which must not change what block 1 plays.
  const auto play = [this](bool enters) {
    InstrumentPlayer player(128);
    velmora_seq::Project song;
    for (const int b : {0, 1}) {
      SetUpBlock(player, b, 0.25);
      player.Turn(b, P::kSplitOn, 1);
      player.Turn(b, P::kSplitLow, 60 * b);
      player.Turn(b, P::kSplitHigh, 59 + 68 * b);
      song.tracks[b].items = {velmora_seq::MakeItem(0, 4)};
      for (const int key : {62, 66, 69})
        song.tracks[b].items[0].notes.push_back(velmora_seq::MakeNote(0, 4, key));
      if (enters) song.tracks[b].items[0].notes.push_back(velmora_seq::MakeNote(0.9f, 3, 50));
    }
    player.velmora->SetArpSource(1, 0);
    player.velmora->Song().SetMidiSeqTempo(120);
    EXPECT_NE(player.velmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
    player.velmora->Song().SetMidiSequencerTransport(true, 0);
    std::string keys;
    for (const Note& note : Play(player, 60000, 128, {1})) keys += std::to_string(note.key) + " ";
    return keys;
  };
  const std::string alone = play(false);
  EXPECT_EQ(alone.substr(0, 12), "62 66 69 62 ");
  EXPECT_EQ(play(true), alone);
}

TEST_F(Arpeggiators, AnLfoOfAnotherBlockMakesTheSteps) {
  for (const int buffer : {100, 1024}) {
    InstrumentPlayer player(buffer);
    SetUpBlock(player, 0);
    player.Turn(0, P::kArpType, 8);             // StepTrig
    player.Turn(3, P::Lfo(0, P::kLfoWave), 4);  // Square
    player.Turn(3, P::Lfo(0, P::kLfoRate), 4);
    player.velmora->SetLink(LinkSource::Lfo(3, 0), GlobalParam::kStepTrigger, 1);
    player.Press(60);
    player.Press(72);
    const Notes notes = Play(player, 72000, buffer, {0});
    ASSERT_GE(notes.size(), 5u);
    for (size_t i = 1; i < notes.size(); ++i) {
      // A rate of 4 gives a step each 48000 / 4 = 12000 frames. The two keys take turns, so
      // neighbours add up to 60 + 72 = 132.
      EXPECT_NEAR(notes[i].frame - notes[i - 1].frame, 12000, 1);
      EXPECT_EQ(notes[i].key + notes[i - 1].key, 132);
    }
    player.velmora->SetLink(LinkSource::Lfo(3, 0), GlobalParam::kStepTrigger, 0);
    player.Release(60);
    player.Release(72);
    // Lets the last tone fade before silence is expected.
    Play(player, 1000, buffer, {0});
    EXPECT_TRUE(Play(player, 24000, buffer, {0}).empty());
  }
}

// The pulse of one arpeggiator steps another one, on the same frames.
TEST_F(Arpeggiators, OneStepsAnother) {
  InstrumentPlayer player(500);
  for (const int b : {0, 1}) SetUpBlock(player, b, 0.25);
  player.velmora->SetLink(LinkSource::Arp(1, 3), GlobalParam::kStepTrigger, 1);
  player.Press(60);
  std::vector<Notes> notes;
  Play(player, 60000, 500, {0, 1}, &notes);
  ASSERT_GE(notes[1].size(), 9u);
  // The first notes are left out; from the second on, frames and keys must be equal.
  notes[0].erase(notes[0].begin());
  notes[1].erase(notes[1].begin());
  EXPECT_EQ(notes[0], notes[1]);
}

// The last note ended within a step. Each is stepped by the one before.
TEST_F(Arpeggiators, OneStepsAnotherAlsoWhenTheSongStartsAgain) {
  InstrumentPlayer player(500);
  for (const int b : {0, 1, 2}) SetUpBlock(player, b, 0.25);
  // kStepTrigger + 1 belongs to block 1, so block 2 steps block 1, which steps block 0: the links
  // run against the order of the block numbers.
  player.velmora->SetLink(LinkSource::Arp(2, 3), GlobalParam::kStepTrigger + 1, 1);
  player.velmora->SetLink(LinkSource::Arp(1, 3), GlobalParam::kStepTrigger, 1);
  for (int start = 0; start < 4; ++start) {
    for (const int key : {60, 67, 72}) player.Press(key, player.now);
    player.velmora->Song().SetMidiSequencerTransport(true, 0);
    std::vector<Notes> notes;
    Play(player, 31000, 500, {0, 1, 2}, &notes);
    ASSERT_GE(notes[2].size(), 5u);
    EXPECT_EQ(notes[1], notes[2]) << start;
    EXPECT_EQ(notes[0], notes[2]) << start;
    for (const int key : {60, 67, 72}) player.Release(key, player.now);
    player.velmora->Song().SetMidiSequencerTransport(false, 0);
    // The pause grows from 20000 to 25100 frames, so each new start meets the steps at another
    // place.
    player.Play(20000 + 1700 * start);  // within a pulse or between them
  }
}

}  // namespace
