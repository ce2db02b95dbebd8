#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

// How keys are played: hold, chord, scale and focus. Changed under the state lock.
struct PlayModes {
  std::atomic<bool> mHoldActive{false};
  bool mHoldOneKeyFlip = false;  // a new key replaces those that are held
  bool mChordRecording = false;
  bool mChordModeActive = false;
  std::vector<int> mRecordedChord;  // semitones above the lowest key, 0 first
  int mScaleRoot = 0;               // 0 to 11
  int mScaleIndex = 0;              // 0 off, 1 to 14
  int mTrackFocus = -1;             // the block that has the focus, -1 none: then keys play all blocks
  uint8_t mFocusMask = 0;           // the blocks that the focus covers
};
