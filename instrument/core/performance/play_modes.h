#pragma once

#include <cstdint>
#include <tuple>
#include <vector>

#include "support/members.h"

// How keys play, as far as a sound remembers it.
struct SoundKeys {
  static constexpr int kMostChordNotes = 128;

  int scaleRoot = 0, scale = 0;  // 0 to 11; 0 off, 1 to 14
  bool chordMode = false;
  std::vector<int> chord;   // semitones above its lowest key, 0 first
  bool oneKeyFlip = false;  // a new key replaces those that are held

  bool operator==(const SoundKeys&) const = default;
  static constexpr std::tuple kMembers{&SoundKeys::scaleRoot, &SoundKeys::scale, &SoundKeys::chordMode,
                                       &SoundKeys::chord, &SoundKeys::oneKeyFlip};
};
static_assert(AreAllMembers<SoundKeys>);

// The same, and the focus. The editor has its values, what sounds a copy of its own: after a change,
// Velmora::SendPlayModes brings them over.
struct PlayModes {
  SoundKeys keys;
  int mTrackFocus = -1;    // the block that has the focus, -1 none: then keys play all blocks
  uint8_t mFocusMask = 0;  // the blocks that the focus covers

  uint8_t FocusedBlocks() const { return mTrackFocus < 0 ? 0xFF : mFocusMask; }
};
