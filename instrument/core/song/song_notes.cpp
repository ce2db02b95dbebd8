// What the song and its editor play, and what they take of the player's keys.

#include "instrument/core/performance/midi_dispatch.h"

using iplug::IMidiMsg;

void MidiDispatch::AddSongNote(int block, const IMidiMsg& msg, int lane, bool linked) {
  if (mSongNotes.size() == kMostSongNotes) PlaySongNotes(msg.mOffset + 1);
  mSongNotes.push_back({block, msg, lane, linked});
}

void MidiDispatch::PlaySongNotes(int frame) {
  for (; mNextSongNote < mSongNotes.size() && mSongNotes[mNextSongNote].msg.mOffset < frame;
       ++mNextSongNote) {
    const SongNote& note = mSongNotes[mNextSongNote];
    sequencer.mSeqPlaybackNoteHeld[note.block][note.msg.NoteNumber()] = note.msg.IsNoteOn();
    PlayHeldNote(note.block, note.msg, note.lane, note.linked);
  }
  if (mNextSongNote < mSongNotes.size()) return;
  mSongNotes.clear();
  mNextSongNote = 0;
}

void MidiDispatch::PlayEditorNote(int block, const IMidiMsg& msg, int lane) {
  if (!msg.IsNoteOn() && !msg.IsNoteOff()) return mEngine.synth.Block(block).ProcessMidiMsg(msg, lane);
  sequencer.mSeqEditorNoteHeld[block][msg.NoteNumber()] = msg.IsNoteOn();
  PlayHeldNote(block, msg, lane, false);
}

// A note that sounds already isn't struck again, and goes on while anybody else holds it.
void MidiDispatch::PlayHeldNote(int block, const IMidiMsg& msg, int lane, bool linked) {
  const int note = msg.NoteNumber();
  ToldNotes& told = mTold[block];
  if (told.notes[note] == msg.IsNoteOn()) return;
  if (msg.IsNoteOff()) {
    const bool legato = mEngine.BlockSwitch(block, BlockParam::kLegato);
    if ((sequencer.HeldNotes(block) | keys.NotesFor(block, legato))[note]) return;
    told.notes.reset(note);
    return mEngine.synth.Block(block).ProcessMidiMsg(
        IMidiMsg::NoteOff(note, msg.mOffset, told.channels[note]), lane, true);
  }
  bool sounds = false;
  for (const ToldNotes& others : mTold) sounds |= others.notes[note];
  if (!sounds) mNotes[note] = {msg.Velocity(), 0, lane, ++mPresses};
  told.notes.set(note);
  told.channels[note] = 0;
  mEngine.synth.Block(block).ProcessMidiMsg(msg, lane, true, linked);
}

void MidiDispatch::SetSequencerInput(int mask, int recordMask) {
  sequencer.mSeqRecordMask = recordMask;
  const int before = sequencer.Takes() ? sequencer.Blocks() : 0;
  if (std::exchange(sequencer.mSeqInputMask, mask) == mask) return;
  const int left = before & ~(sequencer.Takes() ? sequencer.Blocks() : 0);
  ForEachNote(sequencer.mKeys & keys.mKeyHeld, [&](int key) { keys.mKeyBlocks[key] &= ~left; });
  if (!sequencer.Takes()) {
    keys.mKeyHeld &= ~sequencer.mKeys;
    sequencer.mKeys.reset();
    sequencer.mRecorded.reset();
    mKeysForgotten = true;
  }
  Update(0);
}

// Hands over which notes have begun and ended since the last time.
void MidiDispatch::RecordKeys(int offset) {
  if (!sequencer.Takes() || mRecords) return;
  NoteSet notes;
  ForEachNote(keys.mKeyHeld & sequencer.mKeys, [&](int key) { notes |= keys.mKeyNotes[key]; });
  const NoteSet before = std::exchange(sequencer.mRecorded, notes);
  if (notes == before) return;
  const int tracks = sequencer.mSeqRecordMask;
  ForEachNote(before & ~notes, [&](int note) {
    sequencer.Record(IMidiMsg::NoteOff(note, offset, mNotes[note].channel), tracks);
  });
  ForEachNote(notes & ~before, [&](int note) {
    sequencer.Record(IMidiMsg::NoteOn(note, mNotes[note].velocity, offset, mNotes[note].channel), tracks);
  });
}

void MidiDispatch::RecordWheel(const IMidiMsg& msg, int blocks) {
  const SequencerInput::Now& now = sequencer.now;
  const int tracks = now.armed | (now.recording && sequencer.Takes() ? sequencer.mSeqRecordMask & blocks : 0);
  if (tracks && (now.running || now.counting)) sequencer.Record(msg, tracks);
}

void MidiDispatch::SetSongWheels(const BlockWheels& wheels) {
  if (wheels == mSongWheels) return;
  mSongWheels = wheels;
  TurnWheels();
}

void MidiDispatch::TurnWheels() {
  for (int b = 0; b < kNumBlocks; ++b) {
    VelmoraDSP<double>& block = mEngine.synth.Block(b);
    block.mPitchBendValue = std::clamp(mWheels.bend[b] + mSongWheels.bend[b], -1.0, 1.0);
    block.mModWheelValue = std::min(mWheels.mod[b] + mSongWheels.mod[b], 1.0);
  }
}
