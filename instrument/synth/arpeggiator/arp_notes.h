#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

// xorshift with 32 bits. Arpeggiators that play in step share its state.
struct ArpRandom {
  uint32_t state = 12345;

  // 0 to 1
  double Next() {
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return state / 4294967295.0;
  }
};

// The keys that an arpeggiator holds, and the order in which it plays them. [audio thread]
class ArpNotes {
 public:
  struct Note {
    int note = 0, velocity = 0;
  };
  // Where it is in its order: what a follower takes over from its leader.
  struct Position {
    int index = 0, direction = 1;
    int flips = 0;
    bool flipsLow = true;
    bool begins = true;       // the next note is the first of the order
    unsigned since = 0;       // notes that came after the first one
    int turn = 0, note = -1;  // the last step's index, and what it played
  };

  ArpNotes();
  void Clear();

  // Whether the order is that of the keys' pitch or that in which they were pressed.
  void SortByPitch(bool byPitch);
  // A first key begins the order, unless that is another one's, which it follows. A key may wait until Sort
  // before it gets its place in the order.
  void Press(int note, int velocity, bool follows = false, bool waits = false);
  void Sort();
  // With the pedal down, released keys stay until it goes up.
  void Release(int note);
  void SetPedal(bool down);

  bool Empty() const { return mPressed.empty(); }
  bool Has(int note) const;
  int Count() const { return static_cast<int>(mOrder.size()); }
  const Note& operator[](int i) const { return mOrder[i]; }
  const Note& Current() const { return mOrder[mPosition.index < Count() ? mPosition.index : 0]; }

  // `type` is one of ArpSettings::Type.
  void Advance(int type, ArpRandom& random);
  void Restart(int type);
  // Goes on as if all keys had been there when the order began.
  void CatchUp(int type, ArpRandom& random);
  // The key at its place counts as the one that the last step played.
  void TakeTurn();

  const Position& At() const { return mPosition; }
  void MoveTo(const Position& position) { mPosition = position; }

 private:
  int NextIndex(int type, ArpRandom& random);

  std::vector<Note> mPressed;  // as they came
  std::vector<Note> mOrder;    // as they are played
  std::bitset<128> mPedalHeld;
  bool mPedalDown = false, mByPitch = true;
  Position mPosition;
};
