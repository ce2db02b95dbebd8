#pragma once

#include <array>
#include <cstdint>

#include "framework/plugin/midi_msg.h"
#include "framework/plugin/ring.h"
#include "instrument/core/performance/held_keys.h"

// A live note or wheel on its way to the sequencer's editor.
struct MidiSequencerInput {
  iplug::IMidiMsg msg;
  double beat = 0.0;       // where it lies in the song
  int32_t recordMask = 0;  // bits 0 to 7: blocks, bit 8: the global track
  bool transportRunning = false;
};

// Live keys that go through the sequencer, and who holds which note of a block.
struct SequencerInput {
  using PerBlock = std::array<std::array<int, 128>, 8>;

  int mSeqInputMask = -1;  // blocks that take live input, -1 off
  int mSeqRecordMask = 0;
  std::array<std::array<int, 128>, 16> mSeqInputKeyMask{};  // blocks a key went to; 0 free, -1 none
  std::array<std::array<NoteSet, 128>, 16> mSeqInputKeyNotes;

  PerBlock mSeqInputNoteCount{};                // held by live input
  std::array<NoteSet, 8> mSeqPlaybackNoteHeld;  // held by the song
  std::array<NoteSet, 8> mSeqEditorNoteHeld;    // held by the editor

  // A live key leaves these as they are.
  NoteSet HeldNotes(int block) const {
    NoteSet notes = mSeqPlaybackNoteHeld[block] | mSeqEditorNoteHeld[block];
    for (int note = 0; note < 128; ++note) notes[note] = notes[note] || mSeqInputNoteCount[block][note] > 0;
    return notes;
  }

  // For when all blocks were silenced.
  void ForgetNotes() {
    mSeqInputKeyMask = {};
    mSeqInputKeyNotes = {};
    mSeqInputNoteCount = {};
    mSeqPlaybackNoteHeld = mSeqEditorNoteHeld = {};
  }

  iplug::Ring<MidiSequencerInput, 2048> mSeqInputQueue;
};
