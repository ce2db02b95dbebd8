#include "instrument/core/performance/midi_dispatch.h"

#include <algorithm>
#include <utility>

#include "instrument/synth/scales.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

constexpr int kAllBlocks = 0xFF;
constexpr int kResetControllers = 121;

}  // namespace

NoteSet HeldKeys::NotesFor(int block, bool legato) const {
  NoteSet notes;
  ForEachNote(mKeyHeld, [&](int key) {
    if (!(mKeyBlocks[key] >> block & 1)) return;
    if (legato) {
      notes.set(mKeyRootNote[key]);
    } else {
      notes |= mKeyNotes[key];
    }
  });
  return notes;
}

int HeldKeys::Newest() const {
  int newest = -1;
  ForEachNote(mKeyHeld, [&](int key) {
    if (newest < 0 || mKeyPress[key] > mKeyPress[newest]) newest = key;
  });
  return newest;
}

bool MidiDispatch::IsAtRest() const {
  return keys.mKeyHeld.none() && !mSustainDown &&
         std::all_of(mTold.begin(), mTold.end(), [](const ToldNotes& told) { return told.notes.none(); });
}

void MidiDispatch::Play(const IMidiMsg& msg) {
  if (msg.mData1 > 127 || msg.mData2 > 127) return;
  PlaySongNotes(msg.mOffset);
  msg.IsNoteOn() || msg.IsNoteOff() ? PlayKey(msg) : PlayControl(msg);
}

void MidiDispatch::Send(int blocks, const IMidiMsg& msg) {
  for (int b = 0; b < kNumBlocks; ++b) {
    if (blocks >> b & 1) mEngine.synth.Block(b).ProcessMidiMsg(msg);
  }
}

void MidiDispatch::PlayKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber();
  const bool stays = mHolds || mRecords;
  if (msg.IsNoteOff()) {
    if (stays || !keys.mKeyHeld[key] || keys.mKeyChannel[key] != msg.Channel()) return;
    keys.mKeyHeld.reset(key);
    return Update(msg.mOffset);
  }
  if (keys.mKeyHeld[key]) {
    keys.mKeyHeld.reset(key);
    Update(msg.mOffset);
    if (stays) return;
  }
  if (Flips()) keys.mKeyHeld.reset();
  PressKey(msg);
  Update(msg.mOffset);
}

void MidiDispatch::PressKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber();
  const auto snap = [this](int note) { return SnapNoteToScale(note, mModes.mScaleRoot, mModes.mScaleIndex); };
  const int root = mRecords ? key : snap(key);
  NoteSet notes;
  if (mRecords || !PlaysChord()) {
    notes.set(root);
  } else {
    for (const int interval : mModes.mRecordedChord) {
      if (interval >= 0 && root + interval < 128) notes.set(snap(root + interval));
    }
  }
  const auto blocks = static_cast<uint8_t>(mModes.FocusedBlocks() & sequencer.Blocks());
  keys.Hold(key, msg.Channel(), root, notes, blocks, ++mPresses);
  sequencer.mKeys[key] = sequencer.Takes();

  NoteSet sounding;
  for (const ToldNotes& told : mTold) sounding |= told.notes;
  notes.set(root);
  ForEachNote(notes, [&](int note) {
    if (!sounding[note]) {
      mNotes[note] = {msg.Velocity(), msg.Channel(), mNextLane};
      mNextLane = (mNextLane + 1) % 128;
    }
    mNotes[note].press = mPresses;
  });
}

void MidiDispatch::Update(int offset) {
  const bool flips = Flips();
  for (int b = 0; b < kNumBlocks; ++b) {
    const NoteSet wanted = keys.NotesFor(b, mEngine.BlockSwitch(b, P::kLegato)) | sequencer.HeldNotes(b);
    const NoteSet before = std::exchange(mTold[b].notes, wanted);
    if (wanted == before) continue;
    VelmoraDSP<double>& block = mEngine.synth.Block(b);
    if (flips) block.BeginKeyFlipChord(wanted);
    // New notes first: so a voice glides on, and an arpeggio doesn't stop.
    StartNotes(b, wanted & ~before, 128, offset);
    ForEachNote(before & ~wanted, [&](int note) {
      block.ProcessMidiMsg(IMidiMsg::NoteOff(note, offset, mTold[b].channels[note]));
    });
    if (flips) block.EndKeyFlip();
  }
  RecordKeys(offset);
  ShowKeys();
}

// At most so many, those pressed last; in the order of their presses.
void MidiDispatch::StartNotes(int block, const NoteSet& notes, int most, int offset) {
  std::array<int, 128> ordered;
  int count = 0;
  ForEachNote(notes, [&](int note) { ordered[count++] = note; });
  std::sort(ordered.begin(), ordered.begin() + count, [this](int a, int b) {
    return mNotes[a].press != mNotes[b].press ? mNotes[a].press < mNotes[b].press : a < b;
  });
  for (int i = std::max(count - most, 0); i < count; ++i) {
    const NotePress& note = mNotes[ordered[i]];
    mTold[block].channels[ordered[i]] = static_cast<uint8_t>(note.channel);
    mEngine.synth.Block(block).ProcessMidiMsg(
        IMidiMsg::NoteOn(ordered[i], note.velocity, offset, note.channel), note.lane);
  }
}

void MidiDispatch::SetHold(bool on) {
  mHoldActive = on;
  if (std::exchange(mHolds, on) == on) return;
  if (!on) {
    keys.mKeyHeld.reset();
    mKeysForgotten = true;
  }
  KeepLastHeldKey();
  Update(0);
}

void MidiDispatch::SetModes(PlayModes& newModes) {
  const bool played = PlaysChord();
  std::swap(mModes, newModes);
  if (played && (!PlaysChord() || mModes.mRecordedChord != newModes.mRecordedChord)) keys.mKeyHeld.reset();
  for (uint8_t& blocks : keys.mKeyBlocks) blocks &= mModes.FocusedBlocks();  // the others end their notes
  KeepLastHeldKey();
  Update(0);
}

void MidiDispatch::KeepLastHeldKey() {
  const int kept = keys.Newest();
  if (!Flips() || kept < 0) return;
  keys.mKeyHeld.reset();
  keys.mKeyHeld.set(kept);
}

void MidiDispatch::StartChordRecording() {
  mChordRecording = true;
  if (std::exchange(mRecords, true)) return;
  HeldKeys recorded;
  for (int note = 0; note < 128; ++note) {
    int blocks = 0;
    for (int b = 0; b < kNumBlocks; ++b) blocks |= mTold[b].notes[note] << b;
    if (blocks) {
      const NotePress& press = mNotes[note];
      recorded.Hold(note, press.channel, note, NoteSet().set(note), static_cast<uint8_t>(blocks),
                    press.press);
    }
  }
  keys = recorded;
  ShowKeys();
}

void MidiDispatch::StopChordRecording() {
  mChordRecording = false;
  if (!std::exchange(mRecords, false)) return;
  keys.mKeyHeld.reset();
  mKeysForgotten = true;
  Update(0);
}

void MidiDispatch::PlayControl(const IMidiMsg& msg) {
  const uint8_t focus = mModes.FocusedBlocks();
  const int played = focus & sequencer.Blocks();
  const auto set = [](int blocks, std::array<double, kNumBlocks>& wheel, double to) {
    for (int b = 0; b < kNumBlocks; ++b) {
      if (blocks >> b & 1) wheel[b] = to;
    }
  };
  const double amount = msg.mData2 / 127.0;
  switch (msg.StatusMsg()) {
    case IMidiMsg::kNone:
      return;
    case IMidiMsg::kPitchWheel: {
      // The wheel's way back reaches every block, also those that lost the focus meanwhile.
      const double bend = msg.PitchWheelValue();
      const int blocks = bend == 0 ? kAllBlocks : played;
      if (msg.Channel() == 0) set(blocks, mWheels.bend, bend);
      TurnWheels();
      RecordWheel(msg, played);
      return Send(blocks, msg);
    }
    case IMidiMsg::kControlChange:
      break;
    default:
      return Send(focus, msg);
  }
  switch (msg.mData1) {
    case IMidiMsg::kAllNotesOff:
    case IMidiMsg::kAllSoundOff:
      return ReleaseAllKeys(msg.mOffset);
    case kResetControllers:
      return ReleaseWheels(msg.mOffset);
    case IMidiMsg::kModWheel:
      set(played, mWheels.mod, amount);
      TurnWheels();
      RecordWheel(msg, played);
      return Send(played, msg);
    case IMidiMsg::kBreath:
      for (int b = 0; b < kNumBlocks; ++b) {
        if (focus >> b & 1) mEngine.synth.Block(b).mBreathValue = amount;
      }
      break;
    case IMidiMsg::kSustain: {
      if (sequencer.Takes() && msg.mData2 > 63) return;  // the song can't keep it
      // So does the pedal's.
      mSustainDown = msg.mData2 > 63;
      mPedalBlocks = mSustainDown ? mPedalBlocks | focus : 0;
      const int value = mSustainDown ? 127 : 0;
      return Send(mSustainDown ? focus : kAllBlocks,
                  IMidiMsg::ControlChange(IMidiMsg::kSustain, value, msg.mOffset, msg.Channel()));
    }
    default:
      break;
  }
  Send(focus, msg);
}

void MidiDispatch::ReleaseAllKeys(int offset) {
  keys.mKeyHeld.reset();
  Update(offset);
  Send(kAllBlocks, IMidiMsg::ControlChange(IMidiMsg::kSustain, 0, offset));
  ForgetKeys();
}

void MidiDispatch::ReleaseWheels(int offset) {
  mWheels.bend.fill(0);
  TurnWheels();
  for (int channel = 0; channel < 16; ++channel) {
    Send(kAllBlocks, IMidiMsg::PitchWheel(0, offset, channel));
    Send(kAllBlocks, IMidiMsg::ChannelAftertouch(0, offset, channel));
  }
}

void MidiDispatch::ForgetKeys() {
  mHoldActive = mHolds = false;
  mSustainDown = false;
  mPedalBlocks = 0;
  keys = {};
  mKeysForgotten = true;
  ShowKeys();
}

void MidiDispatch::Silence() {
  mChordRecording = mRecords = false;
  ForgetKeys();
  sequencer.ForgetNotes();
  for (int b = 0; b < kNumBlocks; ++b) {
    mEngine.synth.Block(b).SilenceVoicesAndClearMidiState();
    mEngine.synth.Block(b).SnapAudioStateToCurrentParams();
  }
  FollowParams();
}

void MidiDispatch::NoteParam(int param) {
  mParamsChanged |= kVelmoraParams.PlaceOf(param).block >= 0;
  mPolyphonyChanged |= param == GlobalParam::kPolyphony;
}

void MidiDispatch::FollowParams() {
  mEngine.synth.UpdateArps();
  bool changed = std::exchange(mParamsChanged, false);
  for (int b = 0; b < kNumBlocks; ++b) {
    if (!mEngine.synth.Block(b).TakeForgotten()) continue;
    changed = true;
    mTold[b].notes.reset();
    if (mPedalBlocks >> b & 1) Send(1 << b, IMidiMsg::ControlChange(IMidiMsg::kSustain, 127));
  }
  if (changed) Update(0);
  if (!std::exchange(mPolyphonyChanged, false)) return;
  for (int b = 0; b < kNumBlocks; ++b) FillVoices(b);
}

// Plays what is held and doesn't sound, as far as the block has voices.
void MidiDispatch::FillVoices(int block) {
  if (mEngine.synth.Block(block).Arpeggiates()) return;
  const NoteSet sounding = mEngine.synth.Block(block).HeldNotes();
  NoteSet silent = mTold[block].notes & ~sounding;
  for (int note = 0; note < 128 && mEngine.BlockSwitch(block, P::kSplitOn); ++note) {
    if (note < mEngine.BlockValue(block, P::kSplitLow) || note > mEngine.BlockValue(block, P::kSplitHigh))
      silent.reset(note);
  }
  const int voices =
      mEngine.BlockSwitch(block, P::kLegato) ? 1 : static_cast<int>(mEngine.Param(GlobalParam::kPolyphony));
  StartNotes(block, silent, std::max(voices - static_cast<int>(sounding.count()), 0), 0);
}

void MidiDispatch::ShowKeys() {
  NoteSet pressed, roots, notes;
  ForEachNote(keys.mKeyHeld, [&](int key) {
    notes |= keys.mKeyNotes[key];
    roots.set(keys.mKeyRootNote[key]);
  });
  pressed = mHolds || mRecords ? notes | keys.mKeyHeld : notes;
  const bool chord = PlaysChord() && !mRecords;
  picture.pressed.Store(pressed);
  picture.roots.Store(chord ? roots : NoteSet());
  picture.voices.Store(chord ? notes & ~roots : NoteSet());
  picture.recorded.Store(mRecords ? keys.mKeyHeld : NoteSet());
}
