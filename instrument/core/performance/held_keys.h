#pragma once

#include <array>
#include <bitset>
#include <cstdint>

// A key is what was pressed, a note what a block plays for it after scale and chord. Both are 0 to 127.
using NoteSet = std::bitset<128>;

template <class T>
constexpr std::array<T, 128> PerNote(T value) {
  std::array<T, 128> result{};
  result.fill(value);
  return result;
}

// The keys that are down or latched, and the notes they hold.
struct HeldKeys {
  NoteSet mKeyHeld, mKeyLatched;
  std::array<int, 128> mKeyVelocity = PerNote(0);   // 0 free
  std::array<int, 128> mKeyChannel = PerNote(-1);   // -1 free
  std::array<int, 128> mKeyRootNote = PerNote(-1);  // while the key plays the recorded chord
  std::array<NoteSet, 128> mKeyNotes;               // what the key sounds

  std::array<int, 128> mNoteHoldCount = PerNote(0);  // keys that hold the note: it ends with the last one
  std::array<int, 128> mNoteChannel = PerNote(0);    // on which the note was started
  std::array<int, 128> mNoteVelocity = PerNote(0);
  std::array<int, 128> mNoteLane = PerNote(0);  // where blocks find each other's voices for it
  std::array<uint8_t, 128> mNoteBlocks{};       // that play it

  int mLastHeldKey = -1;
  bool mSustainDown = false;
};

// Notes that a block in Legato holds. Rows 0 to 15 are the channels of the sequencer's live input, row 16 is
// live play.
struct LegatoKeys {
  static constexpr int kLiveRow = 16;
  std::array<std::array<int, 128>, 17> mLegatoKeyNote{};  // note + 1, 0 none
  std::array<int, 128> mLegatoNoteCount{};
  std::array<int, 128> mLegatoNoteChannel{};
};

// The keys of a chord while it is being recorded.
struct ChordRecording {
  NoteSet mChordRecKey;
  std::array<uint16_t, 128> mChordRecChannels{};  // bit c: channel c
  std::array<uint8_t, 128> mChordRecBlocks{};     // the blocks that got the note on channel 1
};
