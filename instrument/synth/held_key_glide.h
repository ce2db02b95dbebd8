#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "framework/plugin/midi_msg.h"
#include "framework/synth/voice.h"
#include "instrument/synth/glide_pairs.h"

// A key flip: one press replaces the chord that sounds. Every new note begins at the pitch of an old one, and
// in Legato the old ones end only when all new ones have begun. One for each block; lives as long as the
// press is handled.
class HeldKeyGlide {
 public:
  HeldKeyGlide() { mPutAside.reserve(256); }

  struct Block {
    bool on = true, arpOn = false, legato = false;
    bool smart = false;             // each note from one of its own
    int lowest = 0, highest = 127;  // the keys that it plays
    int lastKey = -1;               // that was pressed last of those that sound
  };

  // The notes that sound in the block and those that will. pitchOf(key) is the frequency at which an old one
  // sounds at the moment.
  template <class PitchOf>
  void Begin(const KeySet& oldKeys, const KeySet& newKeys, const Block& block, PitchOf pitchOf) {
    mActive = true;
    mPutsAside = block.arpOn || block.legato;
    mNewKeys = newKeys;
    mFrom.fill(0);
    if (block.arpOn || !block.on) return;
    const KeySet range = Range(block.lowest, block.highest), before = oldKeys & range, now = newKeys & range;
    for (int key = 0; key < 128; ++key) {
      const int from = now[key] ? Source(before, now, key, block) : -1;
      const double pitch = from >= 0 ? pitchOf(from) : 0;
      if (std::isfinite(pitch) && pitch > 0) mFrom[key] = pitch;
    }
  }

  // What a note-on tells its voice.
  void Mark(int key, iplug::NoteStart& note) const {
    if (mActive && key >= 0 && key < 128) note.glideFrom = mFrom[key];
  }
  // True when it keeps this message until the end: it would end an old note.
  bool PutAside(const iplug::IMidiMsg& msg);

  // replay(msg) gets what was put aside, in its order.
  template <class Replay>
  void End(Replay replay) {
    mActive = mPutsAside = false;
    for (const iplug::IMidiMsg& msg : mPutAside) replay(msg);
    mPutAside.clear();
  }
  void Clear() {
    mActive = mPutsAside = false;
    mPutAside.clear();
  }

 private:
  static KeySet Range(int lowest, int highest);
  static int Source(const KeySet& before, const KeySet& now, int key, const Block& block);

  bool mActive = false, mPutsAside = false;
  KeySet mNewKeys;
  std::array<double, 128> mFrom{};  // Hz, 0 for the note's own pitch
  std::vector<iplug::IMidiMsg> mPutAside;
};
