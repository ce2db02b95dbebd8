#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/performance/held_keys.h"
#include "instrument/core/performance/key_picture.h"
#include "instrument/core/performance/play_modes.h"
#include "instrument/core/performance/wheels.h"
#include "instrument/core/song/sequencer_input.h"
#include "instrument/sequencer/transport.h"

// Decides what each block plays for the keys, wheels and pedals. What a note-on started, its note-off ends,
// whatever was switched in between: keys and switches only change who is held, and one place compares that
// with what the blocks were told. All calls need the state lock.
class MidiDispatch {
 public:
  explicit MidiDispatch(AudioEngine& engine) : mEngine(engine), mWheels(engine.View()) {
    mSongNotes.reserve(kMostSongNotes);
  }

  void Play(const iplug::IMidiMsg& msg);

  // Switches act before the notes of the next buffer.
  void SetHold(bool on);
  // Swaps them in. The held keys end when the chord that they play goes.
  void SetModes(PlayModes& newModes);
  // The notes that keys play become the first of the chord. Each stays until its key is pressed again.
  void StartChordRecording();
  void StopChordRecording();
  void ReleaseAllKeys(int offset);
  // Pitch bend and pressure of all channels go back to rest. A wheel whose plug slipped can't do that itself.
  void ReleaseWheels(int offset);
  void ResetWheels(int blocks);  // the mod wheel, too
  // Everything is silent at once, and no key counts as pressed.
  void Silence();

  // Notes of the song and of its editor share the blocks with the keys. Those of the song are added before
  // the keys of a slice, in their order, and wait for their turn among them; PlaySongNotes plays all that
  // come before the frame.
  void AddSongNote(int block, const iplug::IMidiMsg& msg, int lane, velmora_seq::NoteEntry entry);
  void PlaySongNotes(int frame);
  void PlayEditorNote(int block, const iplug::IMidiMsg& msg, int lane);
  void SetSongWheels(const Wheels::Lines& lines, std::optional<Wheels::Whose> recorded, double seconds);
  // For every buffer in which the song rests. What rings out stays bent as it was; notes that are held don't.
  // True if there are any.
  bool RestSongWheels();
  void BeginSong() { mWheels.BeginSong(); }
  void SetSequencerInput(int tracks);

  // Some parameters decide who plays what. Once all that changed are in place, FollowParams lets the held
  // notes go on as they now should.
  void NoteParam(int param);
  void FollowParams();

  const PlayModes& Modes() const { return mModes; }
  // No key is held, and no block was told to play one.
  bool IsAtRest() const;
  // As the editor shows them; it switches them ahead of the sound.
  std::atomic<bool> mHoldActive{false};
  std::atomic<bool> mChordRecording{false};
  KeyPicture picture;
  // Set when keys were let go of that the editor may still show as pressed.
  std::atomic<bool> mKeysForgotten{false};

  HeldKeys keys;
  SequencerInput sequencer;
  bool mSustainDown = false;

  // What the keys that are held, or some of them, let a block play.
  NoteSet NotesOfKeys(int block, const NoteSet& some) const;
  NoteSet NotesOfKeys(int block) const { return NotesOfKeys(block, keys.mKeyHeld); }

 private:
  void PlayKey(const iplug::IMidiMsg& msg);
  void PressKey(const iplug::IMidiMsg& msg, const Strike& strike, int blocks, bool stays);
  void PressHarder(const iplug::IMidiMsg& msg);
  void PlayControl(const iplug::IMidiMsg& msg);
  void ReachBlocks();
  void Send(int blocks, const iplug::IMidiMsg& msg);

  bool PlaysChord() const { return mModes.keys.chordMode && !mModes.keys.chord.empty(); }
  // One key replaces all others.
  bool Flips() const { return mModes.keys.oneKeyFlip && !mRecords && (mHolds || PlaysChord()); }
  void KeepLastHeldKey();
  NoteSet HeardKeys() const;

  // Tells the blocks what has changed: the only place where the notes of keys begin and end. A strike is
  // heard in all its notes, also in those that sound already. With a flip, new notes follow on old ones.
  void Update(int offset, const Strike& strike = {}, bool flips = false);
  NoteSet StruckAgain(int block, const Strike& strike) const;
  bool PlaysOneNote(int block) const;                      // for all keys: "Legato"
  NoteSet InSplit(int block, const NoteSet& notes) const;  // those that it doesn't leave to other blocks
  template <class F>
  void ForEachPress(const NoteSet& notes, int most, F&& act) const;
  void StartNotes(int block, const NoteSet& notes, int most, int offset);
  void EndNotes(int block, const NoteSet& notes, int offset);
  void LiftFingers();
  void SetPedal(bool down, int offset);
  void ResetControllers(int offset);
  void FillVoices(int block);
  void ForgetKeys();
  void ShowKeys();
  struct SongNote {
    int block;
    iplug::IMidiMsg msg;
    int lane;
    velmora_seq::NoteEntry entry = velmora_seq::NoteEntry::kBeginning;
  };
  bool IsStruckAgain(size_t ending) const;  // a note of the song
  void PlayHeldNote(std::array<NoteSet, 8>& holder, const SongNote& note);
  NoteSet NotesToRecord(const NoteSet& some) const;
  velmora_seq::StepsBefore FindSteps(int note, int offset, bool ends) const;
  int RowsWithout(int note, const NoteSet& some) const;
  void RecordKeys(int offset, const Strike& strike = {}, bool wereDown = false);
  void RecordWheel(const iplug::IMidiMsg& msg, int blocks);
  void LeaveSongWheels(int blocks);
  void TurnWheels();  // in the blocks

  static constexpr size_t kMostSongNotes = 8192;

  AudioEngine& mEngine;
  PlayModes mModes;
  bool mHolds = false, mRecords = false;
  std::array<ToldNotes, kNumBlocks> mTold;
  std::array<NotePress, 128> mNotes;
  Wheels mWheels;
  std::vector<SongNote> mSongNotes;
  size_t mNextSongNote = 0;
  int64_t mPresses = 0;
  int mNextLane = 0;
  int mReached = 0xFF;  // blocks that hear wheels, breath and pressure
  double mBreath = 0;
  std::array<int, 16> mPressure{};  // of each channel
  bool mParamsChanged = false, mPolyphonyChanged = false;
};
