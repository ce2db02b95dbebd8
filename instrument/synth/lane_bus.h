#pragma once

#include <bitset>
#include <vector>

#include "instrument/synth/piece.h"

// A signal that blocks send to another one, key press by key press, so that each note of a chord is modulated
// by its own partner. Lanes 0 to 127 belong to key presses, the last one to all of them. Holds one piece;
// silent lanes cost nothing.
class LaneBus {
 public:
  static constexpr int kShared = 128, kLanes = 129;

  LaneBus() : mRows(2 * kLanes) {}

  void Clear() { mWritten.reset(); }
  bool Empty() const { return mWritten.none(); }
  bool Has(int lane) const { return lane >= 0 && mWritten[lane]; }

  // Whoever writes, adds.
  float* Write(int lane, int channel) {
    if (!mWritten[lane]) {
      mWritten[lane] = true;
      mRows[2 * lane] = mRows[2 * lane + 1] = {};
    }
    return mRows[2 * lane + channel];
  }
  // Only for lanes that it has.
  const float* Read(int lane, int channel) const { return mRows[2 * lane + channel]; }

 private:
  std::vector<Row> mRows;
  std::bitset<kLanes> mWritten;
};
