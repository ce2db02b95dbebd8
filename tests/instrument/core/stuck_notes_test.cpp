/*
 * Plays the instrument at random and checks that no note stays behind. Somebody holds the player,
 * a seeded generator and a record of what is down: mDown for fingers, mEdited for notes from the
 * song's editor. PlayAndSwitch mixes keys, settings and song commands with buffers of audio; LetGo
 * then ends what those records and the pedals still hold, and the Expect methods look at the
 * result. They have to run in the order of the test at the end, since the held keys are examined
 * before LetGo and silence after it.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <set>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/sequencer/songs.h"
#include "player/instrument_player.h"
#include "support/random.h"
#include "support/steady_clock.h"

// What a note-on started, its note-off ends, whatever was switched in between. Somebody plays and switches
// whatever there is, in any order; then all fingers and feet go up, and nothing may be left.
//
// A failure prints its seed. VELMORA_SEED=n repeats that one alone, VELMORA_SEEDS=n plays so many new ones.

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

class Somebody {
 public:
  explicit Somebody(uint64_t seed) : mRandom(seed) {
    // Three blocks sound from the start, and the release is set so that what ends can fade within
    // the wait in ExpectNothingLeft.
    for (int b = 0; b < kNumBlocks; ++b) {
      player.Turn(b, P::kOscOn, b < 3);
      player.Turn(b, P::kRelease, 20);
    }
  }

  // Two actions of three go to Finger, a quarter to Switch and a twelfth to Song. A buffer follows
  // one action in three on average, so several changes often meet before any audio is played.
  void PlayAndSwitch(int actions) {
    for (int i = 0; i < actions; ++i) {
      // Keys and pedals are much more frequent than all else.
      if (mRandom.Below(3)) {
        Finger();
      } else if (mRandom.Below(4)) {
        Switch();
      } else {
        Song();
      }
      if (mRandom.Below(3) == 0) Buffer();
      if (mRandom.Below(50) == 0) mClock.Advance(1);  // the stream stands still
      if (mRandom.Below(20) == 0) player.velmora->OnIdle();
    }
  }

  // Given enough voices, each held key plays all of its notes.
  void ExpectNoHeldKeyToBeMute() {
    player.Play(4096);  // nothing is on its way any more
    // Room for 128 voices, so that a missing note can't be explained by a stolen voice. The single
    // frame after it lets the instrument take up the change.
    player.Turn(GlobalParam::kPolyphony, 128);
    player.Play(1);
    const MidiDispatch& keys = player.velmora->Keys();
    for (int b = 0; b < kFirstSplit; ++b) {
      const VelmoraDSP<double>& block = player.velmora->Block(b);
      // An arpeggiating block plays its notes in turn, so a held one may rightly be silent at this
      // moment.
      if (!player.velmora->BlockSwitch(b, P::kOscOn) || block.Arpeggiates()) continue;
      const bool legato = player.velmora->BlockSwitch(b, P::kLegato);
      const NoteSet held = keys.NotesOfKeys(b, keys.keys.ByHand(b)), sounding = block.HeldNotes();
      // With legato one sounding note is enough for any number of held keys. Without it each held
      // note must sound: held {60, 64} with sounding {60} leaves 64 and fails.
      EXPECT_EQ(legato ? held.any() && sounding.none() : (held & ~sounding).any(), false) << "block " << b;
    }
  }

  void LetGo() {
    while (!mDown.empty()) Release(*std::next(mDown.begin(), mRandom.Below(static_cast<int>(mDown.size()))));
    for (int c = 0; c < 16; ++c) Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, 0, 0, c));
    // Lets the releases and pedals arrive, which may be dated ahead of the present frame, before
    // the modes that hold notes are switched off.
    player.Play(4096);
    player.velmora->StopChordRecording();
    player.velmora->SetHold(false);
    player.velmora->Song().SetMidiSequencerTransport(false, 0);
    player.velmora->Song().SetMidiSequencerInputMask(-1);
    // No finger stands for these notes, so releasing mDown doesn't end them.
    for (const auto& [block, note] : mEdited) SendFromEditor(block, iplug::IMidiMsg::NoteOff(note, 0));
    mEdited.clear();
  }

  void ExpectNothingLeft() {
    // At 48000 Hz these are two seconds for releases to fade. Only then is the level measured, and
    // the state of the keys and blocks is checked beside it, as a silent voice could still be
    // held.
    player.Play(96000);
    EXPECT_LT(player.Play(4096).Peak(), 1e-12);
    EXPECT_TRUE(player.velmora->Keys().IsAtRest());
    for (int b = 0; b < kNumBlocks; ++b) EXPECT_TRUE(player.velmora->Block(b).IsAtRest()) << "block " << b;
  }

  // A new key sounds in each block that should play it, and ends.
  void ExpectANewKeyToSound() {
    // Removes what could rightly keep an arpeggio silent: closed gates, a slow rate, a step
    // trigger driven by the LFO, and types from 8 on.
    for (int b = 0; b < kNumBlocks; ++b) {
      for (int step = 0; step < 16; ++step) player.Turn(b, P::kArpGate + step, 1);
      player.Turn(b, P::kArpRate, 10);
      player.velmora->SetLink(LinkSource::Lfo(0, 0), GlobalParam::kStepTrigger + b, 0);
      if (player.velmora->BlockValue(b, P::kArpType) >= 8) player.Turn(b, P::kArpType, 0);
    }
    player.velmora->SetScale(0, 0);
    player.Press(60, player.now + 50);
    std::bitset<kNumBlocks> sounded;
    // Looks 100 times, 480 frames apart, and remembers what it saw, because the notes of an
    // arpeggio come and go.
    for (int i = 0; i < 100; ++i) {
      player.Play(480);
      for (int b = 0; b < kNumBlocks; ++b)
        sounded[b] = sounded[b] || player.velmora->Block(b).HeldNotes().any();
    }
    for (int b = 0; b < kNumBlocks; ++b) {
      const Velmora& velmora = *player.velmora;
      NoteSet notes = player.velmora->Keys().NotesOfKeys(b);
      // Takes away the notes outside the block's split. Switch draws both limits independently, so
      // with a low limit of 50 and a high one of 40 no note remains, and silence is what is
      // expected.
      for (int note = 0; note < 128 && velmora.BlockSwitch(b, P::kSplitOn); ++note) {
        if (note < velmora.BlockValue(b, P::kSplitLow) || note > velmora.BlockValue(b, P::kSplitHigh))
          notes.reset(note);
      }
      EXPECT_EQ(sounded[b], velmora.BlockSwitch(b, P::kOscOn) && notes.any()) << "block " << b;
    }
    player.Release(60);
  }

  InstrumentPlayer player{4096};

 private:
  static constexpr int kFirstSplit = 2;  // only blocks from here on miss keys
  using Finger_ = std::pair<int, int>;   // channel and key

  // Up to 999 frames ahead, so a message can lie beyond the next buffer, and one sent later can
  // come earlier.
  void Send(IMidiMsg msg) { player.Send(msg, player.now + mRandom.Below(1000)); }
  // Three buffers of four are short, up to 300 frames; the others reach 4096, the size the player
  // was made with. The clock moves along with the audio.
  void Buffer() {
    const int frames = mRandom.Below(4) ? 1 + mRandom.Below(300) : 1 + mRandom.Below(4096);
    player.Play(frames);
    mClock.Advance(frames / 48000.0);
  }

  void Finger() {
    const int channel = mRandom.Below(2) ? 0 : mRandom.Below(16), key = 40 + mRandom.Below(30);
    switch (mRandom.Below(14)) {
      case 12:
      case 13:
        return Tap(channel, key);
      case 0:
        return Send(IMidiMsg::ControlChange(IMidiMsg::kSustain, mRandom.Below(128), 0, channel));
      case 1:
        return Send(IMidiMsg::PitchWheel(mRandom.Bipolar(), 0, channel));
      case 2:
        return Send(IMidiMsg::ChannelAftertouch(mRandom.Below(128), 0, channel));
      default:
        break;
    }
    // Once seven keys are down, one has to go up before another is pressed. With fewer, it is an
    // even chance.
    if (mDown.size() > 6 || (!mDown.empty() && mRandom.Below(2))) {
      return Release(*std::next(mDown.begin(), mRandom.Below(static_cast<int>(mDown.size()))));
    }
    // A finger can't press what it already holds, so the key goes up instead and mDown keeps one
    // entry for one note-on.
    if (!mDown.insert({channel, key}).second) return Release({channel, key});
    Key(IMidiMsg::NoteOn(key, 1 + mRandom.Below(127), 0, channel));
  }
  // As pads do it, with a foot on the pedal now and then.
  void Tap(int channel, int key) {
    // Goes to the device's queue without a time, so on and off can fall into the same buffer.
    // mDown doesn't learn of these notes, as each gets its note-off at once.
    iplug::MidiQueue& device = player.velmora->DeviceMidi();
    for (int strokes = 1 + mRandom.Below(4); strokes > 0; --strokes) {
      device.Push(IMidiMsg::NoteOn(key, 100, 0, channel));
      device.Push(IMidiMsg::NoteOff(key, 0, channel));
      if (mRandom.Below(3) == 0) key = 40 + mRandom.Below(30);
      if (mRandom.Below(5) == 0) device.Push(IMidiMsg::ControlChange(IMidiMsg::kSustain, mRandom.Below(128)));
    }
  }
  // Takes the finger by value: callers pass an element of mDown itself, and a reference to it
  // would dangle after the erase.
  void Release(Finger_ finger) {
    mDown.erase(finger);
    Key(IMidiMsg::NoteOff(finger.second, 0, finger.first));
  }
  // Keys arrive in the order in which they were played.
  void Key(const IMidiMsg& msg) {
    // The time never runs backwards, or a note-off could overtake its note-on. Half of the time or
    // more nothing is added, so several keys can fall on the same frame.
    mLastKey = std::max(mLastKey, player.now) + mRandom.Below(300) * mRandom.Below(2);
    player.Send(msg, mLastKey);
  }

  void Switch() {
    Velmora& velmora = *player.velmora;
    int b = mRandom.Below(4);
    const bool yes = mRandom.Below(2);
    // Captures b by reference, so the change of b in the split case below takes effect here. One
    // turn in eight is made while the state lock is held.
    const auto turn = [&](int param, double value) {
      if (mRandom.Below(8)) return player.Turn(b, param, value);
      std::lock_guard lock(velmora.mStateLock);  // as the song does it
      player.Turn(b, param, value);
    };
    switch (mRandom.Below(34)) {
      case 0:
      case 1:
        return velmora.SetHold(yes);
      case 2:
        return velmora.SetHoldOneKeyFlip(yes);
      case 3:
        return velmora.StartChordRecording();
      case 4:
      case 5:
        return velmora.StopChordRecording();
      case 6:
        return velmora.SetChordModeActive(yes);
      case 7:
        // Notes from -50 to 149 go beyond both ends of the key range on purpose.
        return velmora.SetRecordedChord({0, mRandom.Below(10), mRandom.Below(200) - 50}, yes);
      case 8:
        return velmora.ClearRecordedChord();
      case 9:
        if (mRandom.Below(4) == 0) velmora.Panic();
        return;
      case 10:
        // Controllers 120 and 123 are MIDI's all sound off and all notes off. Like Panic they are
        // made rarer, since they would clear away the very notes that could get stuck.
        if (mRandom.Below(4) == 0) Send(IMidiMsg::ControlChange(yes ? 120 : 123, 0, 0, mRandom.Below(16)));
        return;
      case 11:
      case 12:
        return velmora.SetScale(mRandom.Below(12), mRandom.Below(15));
      case 13:
      case 14:
      case 15:
        return turn(P::kArpOn, yes);
      case 16:
      case 17:
        return turn(P::kArpType, mRandom.Below(10));
      case 18:
        return turn(P::kArpRetrig, mRandom.Below(3));
      case 19:
        return turn(P::kArpKeyStart, yes);
      case 20:
        turn(P::kArpSync, yes);
        return turn(P::kArpRate, mRandom.Uniform(0.1, 100));
      case 21:
        turn(P::kArpSteps, 1 + mRandom.Below(16));
        turn(P::kArpGate + mRandom.Below(16), mRandom.Uniform());
        return turn(P::kArpJoint + mRandom.Below(16), yes);
      case 22:
      case 23:
        return velmora.SetArpSource(b, mRandom.Below(5) - 1);
      case 24: {
        velmora.SetLink(LinkSource::Lfo(0, 0), GlobalParam::kStepTrigger + b, yes);
        return;
      }
      case 25:
      case 26:
        return turn(P::kLegato, yes);
      case 27:
        // Blocks 0 and 1 keep the full range of keys, on which ExpectNoHeldKeyToBeMute relies.
        b = std::max(b, kFirstSplit);
        turn(P::kSplitLow, mRandom.Below(70));
        turn(P::kSplitHigh, mRandom.Below(70));
        return turn(P::kSplitOn, yes);
      case 28:
        return player.Turn(GlobalParam::kPolyphony, 1 + mRandom.Below(12));
      case 29:
      case 30:
        return turn(P::kOscOn, yes);
      case 31:
        turn(P::kGlissando, 200 * yes);
        turn(P::kAlwaysGlide, mRandom.Below(2));
        return turn(P::kSmartGlide, mRandom.Below(2));
      case 32:
        return turn(P::kAttack, yes ? 0 : 10);
      default:
        // One in ten of these turns, as a restart interrupts whatever is sounding.
        if (mRandom.Below(10) == 0) player.Restart(yes ? 48000 : 44100, 4096);
    }
  }

  void Song() {
    Velmora& velmora = *player.velmora;
    const double beat = mRandom.Uniform(0, 16);
    const int b = mRandom.Below(4);
    switch (mRandom.Below(12)) {
      case 0:
      case 1:
      case 2:
        return velmora.Song().SetMidiSequencerTransport(true, beat);
      case 3:
        return velmora.Song().SetMidiSequencerTransport(false, beat);
      case 4:
        return velmora.Song().SetMidiSequencerTransportLoop(beat, beat + mRandom.Uniform(0, 2));
      case 5:
        // The end is drawn from one before the beat to two after it, so empty and reversed loops
        // occur.
        return velmora.Song().ScheduleMidiSequencerTransport(beat, 0.25, beat, beat + mRandom.Uniform(-1, 2));
      case 6:
        return velmora.Song().SetMidiSequencerPlayOnce(true, beat, 0, 4);
      case 7:
        return velmora.Song().SetMidiSequencerInputMask(mRandom.Below(17) - 1);
      case 8:
        return player.Turn(b, P::kSolo, mRandom.Below(2));
      case 9: {
        const int note = 40 + mRandom.Below(30);
        // A note that already sounds from the editor isn't started twice, so the single note-off
        // in LetGo is enough.
        if (!mEdited.insert({b, note}).second) return;
        return SendFromEditor(b, iplug::IMidiMsg::NoteOn(note, 100, 0));
      }
      default: {
        // Starts from the present project and replaces one track's items, so the other tracks keep
        // what earlier calls gave them. Notes that are sounding can lose their place in the song
        // this way.
        velmora_seq::Project song = velmora.Song().GetMidiSequencerProject();
        auto& track = song.tracks[b];
        track.muted = mRandom.Below(4) == 0;
        track.items = {velmora_seq::MakeItem(0, 16)};
        for (int i = 0; i < 60; ++i) {
          track.items[0].notes.push_back(velmora_seq::MakeNote(static_cast<float>(mRandom.Uniform(0, 16)),
                                                               static_cast<float>(mRandom.Uniform(0.01, 2)),
                                                               40 + mRandom.Below(30)));
        }
        EXPECT_NE(velmora.Song().UpdateMidiSequencerProject(std::move(song), 0), 0u);
      }
    }
  }
  void SendFromEditor(int block, const iplug::IMidiMsg& msg) {
    player.velmora->Song().SendMidiSequencerEvent(block, msg, -1);
  }

  Random mRandom;
  TestClock mClock;
  std::set<std::pair<int, int>> mEdited;  // notes that sound from the song's editor: block and note
  std::set<Finger_> mDown;
  int64_t mLastKey = 0;
};

// VELMORA_SEED gives that seed alone. Otherwise the fixed seeds 1 to 3 run first, followed by new
// ones from the clock in microseconds: one by default, or as many as VELMORA_SEEDS says, where 0
// leaves just the fixed ones.
std::vector<uint64_t> Seeds() {
  if (const char* one = std::getenv("VELMORA_SEED")) return {std::strtoull(one, nullptr, 10)};
  std::vector<uint64_t> seeds = {1, 2, 3};
  const uint64_t fresh = std::chrono::system_clock::now().time_since_epoch() / std::chrono::microseconds(1);
  const char* more = std::getenv("VELMORA_SEEDS");
  for (int i = 0; i < (more ? std::atoi(more) : 1); ++i) seeds.push_back(fresh + i);
  return seeds;
}

TEST(StuckNotes, NothingIsLeftWhateverWasPlayedAndSwitched) {
  for (const uint64_t seed : Seeds()) {
    SCOPED_TRACE("VELMORA_SEED=" + std::to_string(seed));
    Somebody somebody(seed);
    somebody.PlayAndSwitch(400);
    somebody.ExpectNoHeldKeyToBeMute();
    somebody.LetGo();
    somebody.ExpectNothingLeft();
    somebody.ExpectANewKeyToSound();
    somebody.ExpectNothingLeft();
    // Stops at the first seed that fails, so its trace isn't buried under those of later seeds.
    if (testing::Test::HasFailure()) return;
  }
}

}  // namespace
