/*
 * Keeps account of which keys are held, by hands or by the pedal alone, and in which blocks each
 * one plays. Hold fills in a key's row, LetGo, LiftPedal and Leave take keys or blocks away, and
 * ByHand, NotesFor and Newest only read. Nothing here makes sound: a caller changes the state,
 * then asks what each block should play. The Velmora methods at the end answer from the shared key
 * picture instead of these tables.
 */
#include <algorithm>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

void HeldKeys::Hold(int key, int channel, int root, const NoteSet& notes, int blocks, int64_t press,
                    bool stays) {
  // Has to be read before the rows below are overwritten. With blocks 0b0110 stored and a strike
  // for 0b0010 that stays, others is 0b0100 and the key ends up with 0b0110 again; if the pedal
  // alone kept it, 0b0100 stays the pedal's.
  const int others = stays ? mKeyBlocks[key] & ~blocks : 0;
  mPedalBlocks[key] = static_cast<uint8_t>(mByPedal[key] ? others : 0);
  mKeyBlocks[key] = static_cast<uint8_t>(blocks | others);
  mKeyHeld.set(key);
  mByPedal.reset(key);
  for (size_t b = 0; b < mPassed.size(); ++b) {
    if (!(others >> b & 1)) mPassed[b].reset(key);
  }
  mKeyChannel[key] = channel;
  mKeyRootNote[key] = root;
  mKeyNotes[key] = notes;
  mKeyPress[key] = press;
}

void HeldKeys::LetGo(const NoteSet& some, bool pedal) {
  if (pedal) {
    mByPedal |= (some & mKeyHeld);
  } else {
    mKeyHeld &= ~some;
  }
}

void HeldKeys::LiftPedal() {
  mKeyHeld &= ~mByPedal;
  mByPedal.reset();
  for (size_t key = 0; key < 128; ++key) mKeyBlocks[key] &= ~mPedalBlocks[key];
  mPedalBlocks.fill(0);
}

void HeldKeys::Leave(int blocks, const NoteSet& some) {
  ForEachNote(some & mKeyHeld, [&](int key) {
    mKeyBlocks[key] &= ~blocks;
    // A key without blocks left is no longer held.
    if (!mKeyBlocks[key]) mKeyHeld.reset(key);
  });
}

void HeldKeys::TakeOverFromPedal() {
  mByPedal.reset();
  mPedalBlocks.fill(0);
}

NoteSet HeldKeys::ByHand(int block) const {
  NoteSet keys = ByHand();
  ForEachNote(keys, [&](int key) {
    if (mPedalBlocks[key] >> block & 1) keys.reset(key);
  });
  return keys;
}

NoteSet HeldKeys::NotesFor(const NoteSet& some, int block, bool legato) const {
  NoteSet notes;
  ForEachNote(some & mKeyHeld, [&](int key) {
    if (!(mKeyBlocks[key] >> block & 1)) return;
    if (legato) {
      notes.set(mKeyRootNote[key]);
    } else {
      notes |= mKeyNotes[key];
    }
  });
  return notes;
}

void HeldKeys::PassOn(int block, bool toSong) {
  NoteSet keys = mKeyHeld & ~mPassed[block];
  ForEachNote(keys, [&](int key) {
    if (!(mKeyBlocks[key] >> block & 1)) keys.reset(key);
  });
  const NoteSet hands = keys & ByHand(block);
  keys &= ~hands;
  // With keys 60 and 64 kept by the pedal, 64 struck later and neither hands nor the song taking
  // over, 60 is marked as passed and 64 plays on.
  if (const int last = Newest(keys); last >= 0 && hands.none() && !toSong) keys.reset(last);
  mPassed[block] |= keys;
}

int HeldKeys::Newest(const NoteSet& some) const {
  int newest = -1;
  ForEachNote(some, [&](int key) {
    if (newest < 0 || mKeyPress[key] > mKeyPress[newest]) newest = key;
  });
  return newest;
}

bool Velmora::IsKeyVisuallyPressed(int key) const {
  return mKeys->picture.pressed.Has(key);
}
bool Velmora::IsChordRootKeyHeld(int note) const {
  return mKeys->picture.roots.Has(note);
}
bool Velmora::IsChordVoiceKeyHeld(int note) const {
  return mKeys->picture.voices.Has(note);
}
bool Velmora::AreAnyKeysOrSequencerActive() const {
  if (!IsStreamRunning()) return false;
  return mView->mSounds || mKeys->picture.pressed.Load().any() || IsHoldActive() || IsRecordingChord() ||
         IsPreviewPlaying() || mRecording || Song().mSequencer.transport.IsPlaying() ||
         Song().mSequencer.mSeqRecording || Song().mSequencer.mCountInActive ||
         std::any_of(mParamsHeld.begin(), mParamsHeld.end(), [](const auto& held) { return held.load(); });
}
