#pragma once

#include <array>

#include "instrument/synth/voice/glide_pairs.h"

// A key flip: one press replaces the chord that sounds, and every new note begins at the pitch of an old one.
// One for each block; lasts as long as the press is handled.
class HeldKeyGlide {
 public:
  // `smart` gives each note one of its own; otherwise all begin at `lastKey`, if it sounds.
  void Begin(const KeySet& oldKeys, const KeySet& newKeys, int lastKey, bool smart);
  void End() { mFrom = None(); }

  // The old key at whose pitch a new one begins, -1 for its own.
  int From(int key) const { return key >= 0 && key < 128 ? mFrom[key] : -1; }

 private:
  using Keys = std::array<int, 128>;
  static Keys None() {
    Keys keys;
    keys.fill(-1);
    return keys;
  }
  Keys mFrom = None();
};
