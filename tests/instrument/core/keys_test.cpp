/*
 * Plays keys, pedals, wheels and mode switches into a running instrument and reads back which
 * notes each block holds, or listens to the sound. Messages and parameter turns are queued first
 * and take effect as the player renders buffers, so the tests alternate between sending and
 * playing. Keys and notes are kept apart throughout: scale, chord, hold, pedal, legato and the
 * number of voices decide which notes a key sounds, and the tests check that each note ends when
 * the last thing holding it lets go.
 */
#include <gtest/gtest.h>

#include <array>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/synth/velmora_dsp.h"
#include "player/instrument_player.h"
#include "support/random.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

class Keys : public ::testing::Test {
 protected:
  // Turns on blocks 1 and 2 beside block 0, so that one block can get legato or be switched off
  // while another shows the plain behaviour.
  Keys() {
    for (int b = 1; b < 3; ++b) player.Turn(b, P::kOscOn, 1);
  }
  // The notes that a block plays after the next buffer.
  std::vector<int> Notes(int block = 0) {
    // Rendering comes first because what was sent has no effect before it. Each call therefore
    // also moves time on by 512 frames.
    player.Play(512);
    const auto held = player.velmora->Block(block).HeldNotes();
    std::vector<int> notes;
    for (int n = 0; n < 128; ++n) {
      if (held[n]) notes.push_back(n);
    }
    return notes;
  }
  void PressAll(std::vector<int> keys) {
    for (const int key : keys) player.Press(key);
  }
  void ReleaseAll(std::vector<int> keys) {
    for (const int key : keys) player.Release(key);
  }
  using N = std::vector<int>;

  InstrumentPlayer player;
};

TEST_F(Keys, ANoteOfTwoKeysSoundsOnceAndEndsWithTheSecond) {
  player.velmora->SetScale(0, 1);  // C major: 61 plays 60
  PressAll({60, 61});
  EXPECT_EQ(Notes(), N({60}));
  ReleaseAll({60});
  EXPECT_EQ(Notes(), N({60}));
  // The scale goes while key 61 is down. Its release must end note 60, which it started, and not
  // the 61 it would play now.
  player.velmora->SetScale(0, 0);
  ReleaseAll({61});
  EXPECT_EQ(Notes(), N());
}

TEST_F(Keys, UnderHoldAKeyStaysUntilItIsPressedAgain) {
  player.velmora->SetHold(true);
  PressAll({60, 64});
  ReleaseAll({60, 64});
  EXPECT_EQ(Notes(), N({60, 64}));
  PressAll({60});
  ReleaseAll({60});
  EXPECT_EQ(Notes(), N({64}));
}

TEST_F(Keys, ARecordedChordFollowsTheScale) {
  player.velmora->mModes.keys.chordMode = true;
  player.velmora->mModes.keys.chord = {0, 4, 7};
  player.velmora->SetScale(0, 1);
  player.Turn(1, P::kLegato, 1);
  PressAll({62});
  // The chord on 62 would be 62, 66 and 69; C major has no 66, so it becomes 65. The legato block
  // plays one note only, that of the key itself.
  EXPECT_EQ(Notes(), N({62, 65, 69}));
  EXPECT_EQ(Notes(1), N({62}));
  ReleaseAll({62});
  EXPECT_EQ(Notes(), N());
  EXPECT_EQ(Notes(1), N());
}

// Plucked notes have died away when the next key comes.
TEST_F(Keys, AKeyStrikesAllItsNotesAlsoThoseThatSoundAlready) {
  player.Turn(0, P::kRetrigger, 1);
  player.Turn(0, P::kAttack, 0);
  player.Turn(0, P::kDecay, 20);
  // With a short decay and no sustain a note falls silent while its key is still held, so a new
  // strike can be told from a note that merely goes on.
  player.Turn(0, P::kSustain, 0);
  for (int b = 1; b < 3; ++b) player.Turn(b, P::kOscOn, 0);
  player.velmora->SetRecordedChord({0, 4, 7}, true);
  player.velmora->SetScale(0, 1);
  player.Press(60, player.now);
  player.Play(24000);
  // Key 60 plays 60, 64 and 67, so 67 counts as held although it has faded.
  EXPECT_TRUE(player.velmora->Block(0).HeldNotes()[67]);
  player.Press(67, player.now);  // G, B and D, and C is still down
  const Sound chord = player.Play(24000);
  player.Release(60);
  player.Release(67);
  player.Play(48000);
  player.Press(67, player.now);
  const Sound alone = player.Play(24000);
  // Key 67 needs 67, 71 and 74. If the held 67 were not struck again, the first peak would lack a
  // note and differ from the chord played alone.
  EXPECT_NEAR(chord.Peak(0, 2000), alone.Peak(0, 2000), 0.1 * alone.Peak(0, 2000));
  player.velmora->ClearRecordedChord();
  player.Release(67);
  player.Play(48000);
  player.Press(60, player.now);
  player.Play(24000);
  player.Press(61, player.now);  // plays 60, too
  EXPECT_GT(player.Play(24000).Peak(), 0.1);
  // Both keys hold note 60, so it lasts until the second one is released.
  ReleaseAll({60});
  EXPECT_EQ(Notes(), N({60}));
  ReleaseAll({61});
  EXPECT_EQ(Notes(), N());
}

TEST_F(Keys, PressureReachesEachNoteOfItsKey) {
  player.velmora->SetRecordedChord({0, 7}, true);
  // At volume 0 only pressure can make the block heard, through the link to its volume.
  player.Turn(0, P::kVolume, 0);
  player.velmora->SetLink(LinkSource::Performance(LinkSource::kAftertouch), BlockParamIndex(0, P::kVolume),
                          1);
  for (int b = 1; b < 3; ++b) player.Turn(b, P::kOscOn, 0);
  player.Press(60, 0, 100, 0);
  EXPECT_EQ(player.Play(9600).Peak(), 0);
  // The kind of message sits in the upper four bits of the status byte and the channel, here 0, in
  // the lower four.
  player.Send({0, IMidiMsg::kPolyAftertouch << 4, 61, 127});
  EXPECT_EQ(player.Play(9600).Peak(), 0) << "another key";
  player.Send({0, IMidiMsg::kPolyAftertouch << 4, 60, 127});
  player.Play(9600);
  const Sound both = player.Play(24000);
  EXPECT_GT(both.Peak(), 0.1);
}

TEST_F(Keys, MoreVoicesBringBackHeldKeysOnly) {
  player.Turn(GlobalParam::kPolyphony, 2);
  PressAll({50, 52, 54, 56, 58, 59});
  // Released before there are voices to spare, 59 must not come back when the limit rises to 16,
  // while the five keys still down must.
  ReleaseAll({59});
  EXPECT_LE(Notes().size(), 2u);
  player.Turn(GlobalParam::kPolyphony, 4);
  EXPECT_EQ(Notes().size(), 4u);
  player.Turn(GlobalParam::kPolyphony, 16);
  for (int b = 0; b < 3; ++b) EXPECT_EQ(Notes(b), N({50, 52, 54, 56, 58}));
  EXPECT_EQ(Notes(3), N());
  ReleaseAll({50, 52, 54, 56, 58});
  EXPECT_EQ(Notes(), N());
}

TEST_F(Keys, FewerVoicesKeepTheKeysThatWerePressedLast) {
  player.Turn(1, P::kLegato, 1);
  // The ten frames after each key give the presses a clear order in time, which decides who stays
  // when voices are taken away.
  for (const int key : {50, 52, 54, 56}) PressAll({key}), player.Play(10);
  ReleaseAll({50, 52});
  player.Play(10);
  player.Turn(GlobalParam::kPolyphony, 2);
  EXPECT_EQ(Notes(), N({54, 56}));
  EXPECT_EQ(Notes(1), N({56}));
  player.Turn(GlobalParam::kPolyphony, 1);
  // Only the count is checked for block 0. Legato block 1 had one voice already and keeps 56.
  EXPECT_EQ(Notes().size(), 1u);
  EXPECT_EQ(Notes(1), N({56}));
  ReleaseAll({54, 56});
  for (int b = 0; b < 3; ++b) EXPECT_EQ(Notes(b), N());
}

TEST_F(Keys, ASwitchedBlockGoesOnWithTheHeldKeys) {
  player.Turn(1, P::kOscOn, 0);
  PressAll({60, 64, 67});
  ReleaseAll({67});
  EXPECT_EQ(Notes(1), N());
  player.Turn(1, P::kOscOn, 1);
  // A block that is switched on takes up the keys that are down at that moment, so 67, already
  // released, stays out.
  EXPECT_EQ(Notes(1), N({60, 64}));
  player.Turn(1, P::kLegato, 1);
  EXPECT_EQ(Notes(1), N({64}));
  ReleaseAll({64});
  // Legato shows only the last key, but 60 is still down and takes over when 64 goes.
  EXPECT_EQ(Notes(1), N({60}));
  player.Turn(1, P::kLegato, 0);
  EXPECT_EQ(Notes(1), N({60}));
  ReleaseAll({60});
  for (int b = 0; b < 3; ++b) EXPECT_EQ(Notes(b), N());
}

TEST_F(Keys, ThePedalEndsWhatItHeldAlsoInBlocksThatLostTheFocus) {
  // A pedal counts as down from 64 upwards and as up at 63, so the two values used here are the
  // borders.
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, 64));
  PressAll({60});
  ReleaseAll({60});
  EXPECT_EQ(Notes(1), N({60}));
  player.velmora->mModes.mTrackFocus = 0;
  // The mask has one bit for each block, so 1 leaves only block 0 in focus. The modes are written
  // directly and reach the engine through the call that follows.
  player.velmora->mModes.mFocusMask = 1;
  player.velmora->SendPlayModes();
  PressAll({64});
  EXPECT_EQ(Notes(0), N({60, 64}));
  EXPECT_EQ(Notes(1), N({60}));
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, 63));
  // Key 64 is still pressed and stays; 60 was held by the pedal alone and ends in both blocks.
  EXPECT_EQ(Notes(0), N({64}));
  EXPECT_EQ(Notes(1), N());
}

TEST_F(Keys, ABlockThatIsSwitchedOnAgainKnowsThePedal) {
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, 127));
  PressAll({60});
  player.Turn(1, P::kOscOn, 0);
  player.Play(100);
  player.Turn(1, P::kOscOn, 1);
  player.Play(100);
  // The pedal went down before the block was switched off and on. Unless the block learns of it
  // again, the note would end with the key.
  ReleaseAll({60});
  EXPECT_EQ(Notes(1), N({60}));
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, 0));
  EXPECT_EQ(Notes(1), N());
}

TEST_F(Keys, AKeyBelongsToTheHandThatStruckItLast) {
  player.Press(60, 0, 100, 2);
  player.Press(60, 10, 100, 5);
  // Channel 2 struck first and channel 5 later, so the release on channel 2 changes nothing and
  // the one on channel 5 ends the note.
  player.Release(60, 20, 2);
  EXPECT_EQ(Notes(), N({60}));
  player.Release(60, 0, 5);
  EXPECT_EQ(Notes(), N());
}

TEST_F(Keys, PanicSilencesAtOnceAndChangesNothingElse) {
  player.velmora->mModes.keys.chord = {0, 7};
  player.velmora->SetScale(3, 5);
  // With so long a release the notes would ring on for seconds if the panic merely let go of the
  // keys.
  player.Turn(0, P::kRelease, 5000);
  player.velmora->SetHold(true);
  PressAll({60});
  EXPECT_GT(player.Play(4800).Peak(), 0.1);
  player.velmora->ProcessMidiMsg(IMidiMsg::NoteOn(72, 100));
  const double last = player.Play(1000).left.back();
  player.velmora->Panic();
  const Sound rest = player.Play(48000);  // runs out without a click
  EXPECT_NEAR(rest.left[0], last, 0.2);   // as far as its notes move
  // Up to 240 frames are allowed for fading out; after that each sample must be exactly 0.
  EXPECT_EQ(rest.Peak(240, 48000), 0);
  EXPECT_FALSE(player.velmora->IsHoldActive());
  EXPECT_EQ(player.velmora->Keys().Modes().keys.scale, 5);
  EXPECT_EQ(player.velmora->Keys().Modes().keys.chord, N({0, 7}));
  EXPECT_EQ(player.velmora->BlockValue(0, P::kRelease), 5000);
  PressAll({63});
  EXPECT_EQ(Notes(), N({63}));
}

// A wheel whose plug slipped stays where it was for good.
TEST_F(Keys, PanicAndAResetOfControllersBringThePitchBack) {
  // Runs once for the panic and once for controller 121, which resets all controllers in MIDI. All
  // 16 channels are bent first, and channel 5 is checked beside 0, as a reset of one channel alone
  // would not do.
  for (const bool panic : {true, false}) {
    for (int channel = 0; channel < 16; ++channel) {
      player.Send(IMidiMsg::PitchWheel(-0.7, 0, channel), player.now);
      player.Send(IMidiMsg::ChannelAftertouch(100, 0, channel), player.now);
    }
    player.Play(4800);
    if (panic) {
      player.velmora->Panic();
    } else {
      player.Send(IMidiMsg::ControlChange(121, 0), player.now);
    }
    player.Play(512);
    for (const int channel : {0, 5}) {
      player.Press(69, player.now, 100, channel);
      // Note 69 is 440 Hz, and measuring from frame 4800 on leaves out its start.
      EXPECT_NEAR(player.Play(24000).Frequency(4800, 24000), 440, 0.1) << panic << channel;
      player.Release(69, player.now, channel);
      player.Play(24000);
    }
  }
}

// A finger or a wheel may be quicker than the buffer.
TEST_F(Keys, WhatComesWithAPanicActsAfterIt) {
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kModWheel, 127));
  PressAll({60});
  EXPECT_EQ(Notes(), N({60}));
  player.velmora->Panic();
  player.Send(IMidiMsg::ControlChange(IMidiMsg::kModWheel, 0), player.now);
  // Panic, wheel and key all wait for the same buffer. If the panic were carried out last, it
  // would swallow note 64.
  player.Press(64, player.now);
  EXPECT_EQ(Notes(), N({64}));
  EXPECT_EQ(player.velmora->Block(0).mModWheelValue, 0);
}

// Whoever lost the wheel while it was up still hears it come down, and whoever is played from now on hears
// that it is up.
TEST_F(Keys, WheelsAndBreathStandInAllBlocksWhereTheHandsLeftThem) {
  Velmora& velmora = *player.velmora;
  Random random(5);
  const auto heard = [&](int b) {
    const auto& block = velmora.Block(b);
    return std::array{block.mPitchBendValue, block.mModWheelValue, block.mBreathValue};
  };
  for (int round = 0; round < 40; ++round) {
    for (int i = 0; i < 12; ++i) {
      // One of three positions: 0, 0.5 or 1.
      const double up = random.Below(3) / 2.0;
      switch (random.Below(8)) {
        case 0:
          player.Send(IMidiMsg::PitchWheel(-up), player.now);
          break;
        case 1:
        case 2:
          player.Send(IMidiMsg::ControlChange(IMidiMsg::kModWheel, static_cast<int>(127 * up)), player.now);
          break;
        case 3:
          player.Send(IMidiMsg::ControlChange(IMidiMsg::kBreath, static_cast<int>(127 * up)), player.now);
          break;
        case 4:
          // Draws from -1 to 7, and the mask below from -1 to 16, so the cases beyond a single
          // block come up as well.
          velmora.SetTrackFocus(random.Below(9) - 1);
          break;
        case 5:
          velmora.Song().SetMidiSequencerInputMask(random.Below(18) - 1);
          break;
        case 6:
          player.Turn(random.Below(8), P::kOscOn, random.Below(2));
          break;
        default:
          // One draw in eight lands here and one in four of those panics, so about one action in
          // 32.
          if (random.Below(4) == 0) velmora.Panic();
      }
      player.Play(100);
    }
    // Whatever focus, mask and switches the round ended with, bringing everything to rest must
    // reach each block, also those switched off or out of focus.
    player.Send(IMidiMsg::PitchWheel(0), player.now);
    for (const int wheel : {IMidiMsg::kModWheel, IMidiMsg::kBreath})
      player.Send(IMidiMsg::ControlChange(wheel, 0), player.now);
    player.Play(100);
    for (int b = 0; b < kNumBlocks; ++b)
      EXPECT_EQ(heard(b), (std::array{0.0, 0.0, 0.0})) << round << " " << b;
  }

  velmora.ClearTrackFocus();
  // Bit 0 lets only block 0 listen, and block 4 is off as well, so it misses the wheels going up.
  velmora.Song().SetMidiSequencerInputMask(1);
  player.Turn(4, P::kOscOn, 0);
  player.Send(IMidiMsg::PitchWheel(-1), player.now);
  for (const int wheel : {IMidiMsg::kModWheel, IMidiMsg::kBreath})
    player.Send(IMidiMsg::ControlChange(wheel, 127), player.now);
  player.Play(100);
  player.Turn(4, P::kOscOn, 1);
  player.Play(100);
  // Bit 4 adds block 4, which must now take over the positions as they stand, with no new message
  // from the wheels.
  velmora.Song().SetMidiSequencerInputMask(0b10001);  // as the song's editor does it then
  player.Play(100);
  EXPECT_EQ(heard(4), (std::array{-1.0, 1.0, 1.0}));
}

TEST_F(Keys, DataBytesThatNoDeviceMaySendDoNoHarm) {
  // Goes through each kind of message from 0x80 to 0xF0. MIDI data bytes end at 127 and there are
  // 128 notes, so a larger key would lie past the last one.
  for (int status = 0x80; status < 0x100; status += 0x10) {
    for (const int data : {128, 200, 255}) {
      player.Send({0, status, data, 100});
      player.Send({0, status, 60, data});
    }
  }
  EXPECT_EQ(Notes(), N());
  PressAll({60});
  EXPECT_EQ(Notes(), N({60}));
}

}  // namespace
