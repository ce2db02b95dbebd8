/*
 * Notes down, for each key of the new chord, the old key its glide begins at.
 */
#include "instrument/synth/voice/held_key_glide.h"

void HeldKeyGlide::Begin(const KeySet& oldKeys, const KeySet& newKeys, int lastKey, bool smart) {
  // The highest old key stands in for a lastKey that doesn't sound; -1 if there are none.
  const int shared = lastKey >= 0 && lastKey < 128 && oldKeys[lastKey] ? lastKey : NearestKey(oldKeys, 127);
  for (int key = 0; key < 128; ++key) {
    mFrom[key] = !newKeys[key] ? -1 : smart ? PairedKey(oldKeys, newKeys, key) : shared;
  }
}
