#pragma once

#include <array>
#include <bitset>
#include <cstdint>

// A key is what was pressed, a note what a block plays for it after scale and chord. Both are 0 to 127.
using NoteSet = std::bitset<128>;

template <class F>
void ForEachNote(const NoteSet& notes, F&& act) {
  if (notes.none()) return;
  for (int note = 0; note < 128; ++note) {
    if (notes[note]) act(note);
  }
}

// The keys that are down, or kept by Hold or a chord recording. What is said of a key counts while it is
// held.
struct HeldKeys {
  NoteSet mKeyHeld;
  std::array<int, 128> mKeyChannel{};     // only a release on the same one ends it
  std::array<int, 128> mKeyRootNote{};    // what blocks in Legato play for it
  std::array<NoteSet, 128> mKeyNotes;     // what all others play
  std::array<uint8_t, 128> mKeyBlocks{};  // that play it
  std::array<int64_t, 128> mKeyPress{};   // grows with each press

  void Hold(int key, int channel, int root, const NoteSet& notes, uint8_t blocks, int64_t press) {
    mKeyHeld.set(key);
    mKeyChannel[key] = channel;
    mKeyRootNote[key] = root;
    mKeyNotes[key] = notes;
    mKeyBlocks[key] = blocks;
    mKeyPress[key] = press;
  }
  // What one of the blocks plays for all of them.
  NoteSet NotesFor(int block, bool legato) const;
  int Newest() const;  // -1 for none
};

// How a note began. All blocks that play it know it by the same lane, where they find each other's voices.
struct NotePress {
  int velocity = 100, channel = 0, lane = 0;
  int64_t press = 0;
};

// What a block was told to play. Note-offs are made from this and nothing else, on the channels that the
// notes began on.
struct ToldNotes {
  NoteSet notes;
  std::array<uint8_t, 128> channels{};
};
