#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "framework/plugin/midi_msg.h"
#include "framework/plugin/ring.h"
#include "instrument/core/performance/held_keys.h"
#include "instrument/sequencer/song_time.h"

// A live note or wheel on its way to the sequencer's editor.
struct MidiSequencerInput {
  iplug::IMidiMsg msg;
  velmora_seq::SongTime at;
  int32_t recordMask = 0;  // bits 0 to 7: blocks, bit 8: the global track
  bool transportRunning = false;
  bool wasDown = false;  // before the song took the keys
  uint32_t series = 0;   // of SequencerInput
  velmora_seq::StepsBefore steps;
};

// Live keys that the song takes, and the notes that it plays itself.
struct SequencerInput {
  // Blocks that the keys play while the song takes them, and whose tracks record them, bit by bit.
  int mSeqInputMask = -1;  // -1: it doesn't take them
  bool Takes() const { return mSeqInputMask >= 0; }
  int Blocks() const { return Takes() && (mSeqInputMask & 0xFF) ? mSeqInputMask & 0xFF : 0xFF; }

  NoteSet mKeys;      // that are held, also from before
  NoteSet mRecorded;  // notes whose beginning was handed over, but not yet their end
  std::array<uint8_t, 128> mRecordedChannels{};  // theirs
  std::array<uint8_t, 128> mRowsWithout{};       // rows of the same keys that don't play them, bit by bit

  // Where the song is at the first frame of what is played now.
  struct Now {
    velmora_seq::SongTime at;
    double beatsPerFrame = 0, secondsPerFrame = 0;
    bool running = false, counting = false, recording = false;
    int armed = 0;  // tracks that record the moves of knobs
  } now;

  iplug::Ring<MidiSequencerInput, 2048> mSeqInputQueue;
  std::atomic<uint32_t> mSeries{0};  // grows whenever what waits isn't wanted any more

  std::array<NoteSet, 8> mSeqPlaybackNoteHeld;  // held by the song
  std::array<NoteSet, 8> mSeqEditorNoteHeld;    // held by the editor
  NoteSet HeldNotes(int block) const { return mSeqPlaybackNoteHeld[block] | mSeqEditorNoteHeld[block]; }

  double SecondsAt(int offset) const { return now.at.seconds + offset * now.secondsPerFrame; }
  void Record(const iplug::IMidiMsg& msg, int tracks, bool wasDown = false,
              const velmora_seq::StepsBefore& steps = {}) {
    const double beats = now.running ? msg.mOffset * now.beatsPerFrame : 0;
    const velmora_seq::SongTime at{now.at.beat + beats, now.at.clock + beats, SecondsAt(msg.mOffset)};
    mSeqInputQueue.Push({msg, at, tracks, now.running, wasDown, mSeries, steps});  // a full queue drops it
  }
  // For when all blocks were silenced.
  void ForgetNotes() {
    mSeqPlaybackNoteHeld = mSeqEditorNoteHeld = {};
    mKeys.reset();
  }
};
