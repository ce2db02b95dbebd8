#pragma once

#include <array>
#include <atomic>

#include "framework/plugin/midi_msg.h"
#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/performance/held_keys.h"
#include "instrument/core/performance/play_modes.h"
#include "instrument/core/performance/sequencer_input.h"

// Decides what each block plays for the keys, wheels and pedals. What a note-on started, its note-off ends,
// whatever was switched in between. All calls need the state lock.
class MidiDispatch {
 public:
  explicit MidiDispatch(AudioEngine& engine) : mEngine(engine) {}

  void Play(const iplug::IMidiMsg& msg);
  // With keepKeyState the key still counts as pressed: other notes follow for it at once.
  void ReleaseHeldMidiKey(int key, int offset, bool keepKeyState);
  void ReleaseChordRecordingNote(int key, int offset);
  void ReleaseAllKeys(int offset);

  // Some parameters decide who plays what. Once all that changed are in place, FollowParams lets the held
  // notes go on as they now should.
  void NoteParam(int param);
  void FollowParams();
  // Plays what is held and doesn't sound in the block, as far as it has voices.
  void RestoreHeldMidiNotesForBlock(int block);
  // After all blocks were silenced.
  void RestoreHeldNotes() {
    legato = {};
    for (int b = 0; b < kNumBlocks; ++b) RestoreHeldMidiNotesForBlock(b);
  }
  // Everything is silent at once, and no key counts as pressed.
  void Silence();

  PlayModes modes;
  // Switched by both sides.
  std::atomic<bool> mHoldActive{false};
  std::atomic<bool> mChordRecording{false};
  // Set when keys were let go of that the editor may still show as pressed.
  std::atomic<bool> mKeysForgotten{false};

  HeldKeys keys;
  std::array<LegatoKeys, kNumBlocks> legato;
  ChordRecording chord;
  SequencerInput sequencer;

 private:
  struct Targets {
    int root = 0;  // for blocks in Legato, which play one note for each key
    NoteSet notes;
  };
  Targets NotesOf(int key) const;
  bool PlaysChord() const { return modes.mChordModeActive && !modes.mRecordedChord.empty(); }

  void PlayKey(const iplug::IMidiMsg& msg);
  void RecordChordKey(const iplug::IMidiMsg& msg);
  void StartKey(const iplug::IMidiMsg& msg);
  void PlayControl(const iplug::IMidiMsg& msg);
  void StartLegatoNote(int block, int key, int note, int velocity, int channel, int offset);
  void EndLegatoNote(int block, int key, int offset);
  void ForgetKeys();
  void RestorePolyNotes(int block);
  void Send(int blocks, const iplug::IMidiMsg& msg, int lane = -1, bool keyboardRouted = false);
  int TakeLane();

  AudioEngine& mEngine;
  int mNextLane = 0;
  int mRestart = 0, mRestore = 0;  // blocks, bit by bit
};
