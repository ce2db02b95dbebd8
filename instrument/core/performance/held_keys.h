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

// The keys that are down, or kept by the pedal, Hold or a chord recording. What is said of a key counts while
// it is held.
struct HeldKeys {
  NoteSet mKeyHeld;
  NoteSet mByPedal;                         // of these, the ones that only the pedal keeps
  std::array<int, 128> mKeyChannel{};       // only a release on the same one ends it
  std::array<int, 128> mKeyRootNote{};      // what blocks in Legato play for it
  std::array<NoteSet, 128> mKeyNotes;       // what all others play
  std::array<uint8_t, 128> mKeyBlocks{};    // that play it
  std::array<uint8_t, 128> mPedalBlocks{};  // of these, where only the pedal keeps it, though it is down
  std::array<int64_t, 128> mKeyPress{};     // grows with each press
  std::array<NoteSet, 8> mPassed;           // in each block: the pedal's keys that others followed in Legato

  // A key is struck. Where it `stays`, blocks that play it already go on with it.
  void Hold(int key, int channel, int root, const NoteSet& notes, int blocks, int64_t press,
            bool stays = false);
  // Hands let go; the pedal may keep what they held.
  void LetGo(const NoteSet& some, bool pedal);
  void LiftPedal();
  // Some blocks play these keys no more.
  void Leave(int blocks, const NoteSet& some = NoteSet().set());
  void TakeOverFromPedal();  // Hold does

  // What is held otherwise than by the pedal alone; in any block, or in this one.
  NoteSet ByHand() const { return mKeyHeld & ~mByPedal; }
  NoteSet ByHand(int block) const;
  // What one of the blocks plays for some of the held keys.
  NoteSet NotesFor(const NoteSet& some, int block, bool legato) const;
  // In Legato one note sounds: what only the pedal keeps gives way to hands, or to the song. Without them the
  // last one stays.
  void PassOn(int block, bool toSong);
  int Newest(const NoteSet& some) const;  // -1 for none
};

// The key that was just struck, -1 for none, and the blocks that shall hear it.
struct Strike {
  int key = -1, blocks = 0;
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
  // Seconds: when the first note within its split came, and when the last one went.
  double since = 0, until = -1;
};
