#include "instrument/core/performance/midi_dispatch.h"

#include <utility>

#include "instrument/synth/scales.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

constexpr int kAllBlocks = 0xFF;
constexpr int kLiveRow = LegatoKeys::kLiveRow;

template <class F>
void ForEachNote(const NoteSet& notes, F&& act) {
  if (notes.none()) return;
  for (int note = 0; note < 128; ++note) {
    if (notes[note]) act(note);
  }
}

}  // namespace

void MidiDispatch::Play(const IMidiMsg& msg) {
  if (msg.mData1 > 127 || msg.mData2 > 127) return;
  if (!msg.IsNoteOn() && !msg.IsNoteOff()) {
    PlayControl(msg);
  } else if (mChordRecording) {
    RecordChordKey(msg);
  } else {
    PlayKey(msg);
  }
}

void MidiDispatch::Send(int blocks, const IMidiMsg& msg, int lane, bool keyboardRouted) {
  for (int b = 0; b < kNumBlocks; ++b) {
    if (blocks >> b & 1) mEngine.synth.Block(b).ProcessMidiMsg(msg, lane, false, keyboardRouted);
  }
}

int MidiDispatch::TakeLane() {
  const int lane = mNextLane;
  mNextLane = (mNextLane + 1) % 128;
  return lane;
}

MidiDispatch::Targets MidiDispatch::NotesOf(int key) const {
  const auto snap = [this](int note) { return SnapNoteToScale(note, modes.mScaleRoot, modes.mScaleIndex); };
  Targets targets{snap(key)};
  if (!PlaysChord()) {
    targets.notes.set(targets.root);
    return targets;
  }
  for (const int interval : modes.mRecordedChord) {
    if (interval >= 0 && targets.root + interval < 128) targets.notes.set(snap(targets.root + interval));
  }
  return targets;
}

void MidiDispatch::PlayKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber();
  if (msg.IsNoteOff()) {
    if (!mHoldActive) ReleaseHeldMidiKey(key, msg.mOffset, false);
    return;
  }
  keys.mLastHeldKey = key;
  if (mHoldActive && keys.mKeyLatched[key]) return ReleaseHeldMidiKey(key, msg.mOffset, false);
  ReleaseHeldMidiKey(key, msg.mOffset, true);
  StartKey(msg);
}

void MidiDispatch::StartKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber(), channel = msg.Channel(), velocity = msg.Velocity();
  const Targets targets = NotesOf(key);
  keys.mKeyHeld[key] = true;
  keys.mKeyLatched[key] = mHoldActive;
  keys.mKeyVelocity[key] = velocity;
  keys.mKeyChannel[key] = channel;
  keys.mKeyRootNote[key] = PlaysChord() ? targets.root : -1;
  keys.mKeyNotes[key] = targets.notes;

  const uint8_t focus = modes.FocusedBlocks();
  ForEachNote(targets.notes, [&](int note) {
    if (keys.mNoteHoldCount[note]++ == 0) {
      keys.mNoteChannel[note] = channel;
      keys.mNoteVelocity[note] = velocity;
      keys.mNoteLane[note] = TakeLane();
    }
    const int silent = focus & ~keys.mNoteBlocks[note];
    keys.mNoteBlocks[note] |= focus;
    Send(silent, IMidiMsg::NoteOn(note, velocity, msg.mOffset, keys.mNoteChannel[note]), keys.mNoteLane[note],
         true);
  });
  for (int b = 0; b < kNumBlocks; ++b) {
    if (focus >> b & 1) StartLegatoNote(b, key, targets.root, velocity, channel, msg.mOffset);
  }
}

void MidiDispatch::ReleaseHeldMidiKey(int key, int offset, bool keepKeyState) {
  if (!keepKeyState) {
    keys.mKeyHeld[key] = keys.mKeyLatched[key] = false;
    keys.mKeyRootNote[key] = keys.mKeyChannel[key] = -1;
    keys.mKeyVelocity[key] = 0;
  }
  ForEachNote(keys.mKeyNotes[key], [&](int note) {
    if (--keys.mNoteHoldCount[note] > 0) return;
    int blocks = kAllBlocks;
    for (int b = 0; b < kNumBlocks; ++b) blocks &= ~(sequencer.Holds(b, note) << b);
    Send(blocks, IMidiMsg::NoteOff(note, offset, keys.mNoteChannel[note]), -1, true);
    keys.mNoteBlocks[note] = 0;
  });
  keys.mKeyNotes[key].reset();
  for (int b = 0; b < kNumBlocks; ++b) EndLegatoNote(b, key, offset);
}

// Blocks in Legato get one note for each key, and play the newest.
void MidiDispatch::StartLegatoNote(int block, int key, int note, int velocity, int channel, int offset) {
  LegatoKeys& held = legato[block];
  if (!mEngine.BlockSwitch(block, P::kLegato) || !mEngine.BlockSwitch(block, P::kOscOn)) return;
  if (mEngine.BlockSwitch(block, P::kSplitOn) &&
      (note < mEngine.BlockValue(block, P::kSplitLow) || note > mEngine.BlockValue(block, P::kSplitHigh))) {
    return;
  }
  if (held.mLegatoKeyNote[kLiveRow][key]) return;
  held.mLegatoKeyNote[kLiveRow][key] = note + 1;
  if (held.mLegatoNoteCount[note]++ > 0) return;
  held.mLegatoNoteChannel[note] = channel;
  Send(1 << block, IMidiMsg::NoteOn(note, velocity, offset, channel), keys.mNoteLane[note]);
}

void MidiDispatch::EndLegatoNote(int block, int key, int offset) {
  LegatoKeys& held = legato[block];
  const int note = std::exchange(held.mLegatoKeyNote[kLiveRow][key], 0) - 1;
  if (note < 0 || --held.mLegatoNoteCount[note] > 0) return;
  const int channel = held.mLegatoNoteChannel[note];
  if (channel == 0 && sequencer.Holds(block, note)) return;
  Send(1 << block, IMidiMsg::NoteOff(note, offset, channel));
}

// While a chord is recorded, keys stay until they are pressed again.
void MidiDispatch::RecordChordKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber(), channel = msg.Channel();
  if (msg.IsNoteOff()) return;
  keys.mLastHeldKey = key;
  if (chord.mChordRecKey[key]) return ReleaseChordRecordingNote(key, msg.mOffset);
  const uint8_t focus = modes.FocusedBlocks();
  chord.mChordRecKey[key] = keys.mKeyHeld[key] = true;
  chord.mChordRecChannels[key] = static_cast<uint16_t>(1 << channel);
  chord.mChordRecBlocks[key] = channel == 0 ? focus : 0;
  keys.mKeyVelocity[key] = keys.mNoteVelocity[key] = msg.Velocity();
  keys.mKeyChannel[key] = keys.mNoteChannel[key] = channel;
  keys.mNoteHoldCount[key] = 1;
  keys.mNoteLane[key] = TakeLane();
  keys.mNoteBlocks[key] = focus;
  Send(focus, msg, keys.mNoteLane[key]);
}

void MidiDispatch::ReleaseChordRecordingNote(int key, int offset) {
  for (int channel = 0; channel < 16; ++channel) {
    if (!(chord.mChordRecChannels[key] >> channel & 1)) continue;
    int blocks = kAllBlocks;
    for (int b = 0; b < kNumBlocks && channel == 0; ++b) blocks &= ~(sequencer.Holds(b, key) << b);
    Send(blocks, IMidiMsg::NoteOff(key, offset, channel));
  }
  chord.mChordRecKey[key] = keys.mKeyHeld[key] = false;
  chord.mChordRecChannels[key] = 0;
  chord.mChordRecBlocks[key] = keys.mNoteBlocks[key] = 0;
  keys.mNoteHoldCount[key] = keys.mKeyVelocity[key] = 0;
  keys.mKeyChannel[key] = -1;
}

void MidiDispatch::PlayControl(const IMidiMsg& msg) {
  const uint8_t focus = modes.FocusedBlocks();
  const auto set = [&](int blocks, double VelmoraDSP<double>::*value, double to) {
    for (int b = 0; b < kNumBlocks; ++b) {
      if (blocks >> b & 1) mEngine.synth.Block(b).*value = to;
    }
  };
  const double amount = msg.mData2 / 127.0;
  switch (msg.StatusMsg()) {
    case IMidiMsg::kNone:
      return;
    case IMidiMsg::kPitchWheel: {
      // The wheel's way back reaches every block, also those that lost the focus meanwhile.
      const double bend = msg.PitchWheelValue();
      const int blocks = bend == 0 ? kAllBlocks : focus;
      if (msg.Channel() == 0) set(blocks, &VelmoraDSP<double>::mPitchBendValue, bend);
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
    case IMidiMsg::kModWheel:
      set(focus, &VelmoraDSP<double>::mModWheelValue, amount);
      break;
    case IMidiMsg::kBreath:
      set(focus, &VelmoraDSP<double>::mBreathValue, amount);
      break;
    case IMidiMsg::kSustain:
      // So does the pedal's.
      keys.mSustainDown = msg.mData2 > 63;
      return Send(keys.mSustainDown ? focus : kAllBlocks,
                  IMidiMsg::ControlChange(IMidiMsg::kSustain, keys.mSustainDown ? 127 : 0, msg.mOffset,
                                          msg.Channel()));
    default:
      break;
  }
  Send(focus, msg);
}

void MidiDispatch::ReleaseAllKeys(int offset) {
  Send(kAllBlocks, IMidiMsg::ControlChange(IMidiMsg::kSustain, 0, offset));
  for (int key = 0; key < 128; ++key) {
    chord.mChordRecKey[key] ? ReleaseChordRecordingNote(key, offset) : ReleaseHeldMidiKey(key, offset, false);
  }
  ForgetKeys();
}

void MidiDispatch::ForgetKeys() {
  mHoldActive = false;
  keys = {};
  legato = {};
  chord = {};
  mKeysForgotten = true;
}

void MidiDispatch::Silence() {
  mChordRecording = false;
  ForgetKeys();
  sequencer.ForgetNotes();
  for (int b = 0; b < kNumBlocks; ++b) {
    mEngine.synth.Block(b).SilenceVoicesAndClearMidiState();
    mEngine.synth.Block(b).SnapAudioStateToCurrentParams();
  }
}

void MidiDispatch::NoteParam(int param) {
  if (param == GlobalParam::kPolyphony) mRestore = kAllBlocks;
  if (param >= kNumBlocks * P::kCount) return;
  const int block = param / P::kCount, which = param % P::kCount;
  if (which == P::kOscOn || which == P::kLegato) mRestart |= 1 << block;
}

void MidiDispatch::FollowParams() {
  const int restart = std::exchange(mRestart, 0), restore = std::exchange(mRestore, 0) | restart;
  for (int b = 0; b < kNumBlocks; ++b) {
    if (restart >> b & 1) {
      mEngine.synth.Block(b).EndNotes();
      legato[b] = {};
    }
    if (restore >> b & 1) RestoreHeldMidiNotesForBlock(b);
  }
}

void MidiDispatch::RestoreHeldMidiNotesForBlock(int block) {
  if (!mEngine.BlockSwitch(block, P::kOscOn)) return;
  if (keys.mSustainDown) Send(1 << block, IMidiMsg::ControlChange(IMidiMsg::kSustain, 127));
  if (!mEngine.BlockSwitch(block, P::kLegato)) return RestorePolyNotes(block);
  const auto start = [&](int key) {
    if (!keys.mKeyHeld[key]) return;
    const int root = keys.mKeyRootNote[key] < 0 ? NotesOf(key).root : keys.mKeyRootNote[key];
    if (!(keys.mNoteBlocks[root] >> block & 1)) return;
    StartLegatoNote(block, key, root, keys.mKeyVelocity[key], keys.mKeyChannel[key], 0);
  };
  for (int key = 0; key < 128; ++key) {
    if (key != keys.mLastHeldKey) start(key);
  }
  if (keys.mLastHeldKey >= 0) start(keys.mLastHeldKey);
}

void MidiDispatch::RestorePolyNotes(int block) {
  const NoteSet sounding = mEngine.synth.Block(block).HeldNotes();
  NoteSet silent;
  for (int note = 0; note < 128; ++note)
    silent[note] = keys.mNoteBlocks[note] >> block & 1 && !sounding[note];
  // When there are too few voices, the key pressed last has the first right.
  const NoteSet newest = keys.mLastHeldKey < 0 ? NoteSet() : keys.mKeyNotes[keys.mLastHeldKey] & silent;
  int room = static_cast<int>(mEngine.Param(GlobalParam::kPolyphony)) - static_cast<int>(sounding.count());
  const auto play = [&](const NoteSet& notes, int kept) {
    ForEachNote(notes, [&](int note) {
      if (room <= kept) return;
      --room;
      Send(1 << block, IMidiMsg::NoteOn(note, keys.mNoteVelocity[note], 0, keys.mNoteChannel[note]),
           keys.mNoteLane[note], true);
    });
  };
  play(silent & ~newest, static_cast<int>(newest.count()));
  play(newest, 0);
}
