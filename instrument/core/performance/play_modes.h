#pragma once

#include <cstdint>
#include <vector>

// How keys are played: scale, chord and focus. The editor has its values, the sound a copy of its own: after
// a change, Velmora::SendPlayModes brings them over.
struct PlayModes {
  bool mHoldOneKeyFlip = false;  // a new key replaces those that are held
  bool mChordModeActive = false;
  std::vector<int> mRecordedChord;  // semitones above the lowest key, 0 first
  int mScaleRoot = 0;               // 0 to 11
  int mScaleIndex = 0;              // 0 off, 1 to 14
  int mTrackFocus = -1;             // the block that has the focus, -1 none: then keys play all blocks
  uint8_t mFocusMask = 0;           // the blocks that the focus covers

  uint8_t FocusedBlocks() const { return mTrackFocus < 0 ? 0xFF : mFocusMask; }
};
