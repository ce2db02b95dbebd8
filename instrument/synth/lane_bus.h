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

  // [not the audio thread] The memory; nobody writes before.
  void MakeRoom() { mRows.resize(2 * kLanes); }
  bool HasRoom() const { return !mRows.empty(); }

  void Clear() {
    mWritten.reset();
    mStereo.reset();
  }
  bool Empty() const { return mWritten.none(); }
  bool Has(int lane) const { return mWritten[lane]; }
  // Otherwise both channels are the same row.
  bool Stereo(int lane) const { return mStereo[lane]; }
  // Only of lanes that it has.
  const float* Read(int lane, int channel) const { return mRows[2 * lane + (mStereo[lane] ? channel : 0)]; }

  // Adds n frames from frame `first` on. A signal whose two rows are one and the same stays mono.
  void Add(int lane, const float* left, const float* right, int first, int n);

 private:
  std::vector<Row> mRows;
  std::bitset<kLanes> mWritten, mStereo;
};
