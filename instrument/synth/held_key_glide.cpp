/*
 * Finds the old key from which each new one glides, and holds back note-offs of old keys while a
 * flip is handled.
 */
#include "instrument/synth/held_key_glide.h"

KeySet HeldKeyGlide::Range(int lowest, int highest) {
  KeySet range;
  for (int key = 0; key < 128; ++key) range[key] = key >= lowest && key <= highest;
  return range;
}

int HeldKeyGlide::Source(const KeySet& before, const KeySet& now, int key, const Block& block) {
  if (block.smart) return PairedKey(before, now, key);
  // The last key counts only if it sounds within the block's range.
  if (block.lastKey >= 0 && block.lastKey < 128 && before[block.lastKey]) return block.lastKey;
  return NearestKey(before, 127);
}

bool HeldKeyGlide::PutAside(const iplug::IMidiMsg& msg) {
  if (!mPutsAside || !msg.IsNoteOff() || msg.NoteNumber() > 127 || mNewKeys[msg.NoteNumber()]) return false;
  mPutAside.push_back(msg);
  return true;
}
