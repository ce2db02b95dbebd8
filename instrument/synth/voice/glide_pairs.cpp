#include "instrument/synth/voice/glide_pairs.h"

#include <cstdlib>

int NearestKey(const KeySet& keys, int key) {
  int nearest = -1;
  for (int k = 0; k < 128; ++k) {
    if (keys[k] && (nearest < 0 || std::abs(k - key) < std::abs(nearest - key))) nearest = k;
  }
  return nearest;
}

int PairedKey(const KeySet& before, const KeySet& now, int key) {
  if (before[key]) return key;
  const KeySet leaving = before & ~now, arriving = now & ~before;
  if (leaving.none()) return NearestKey(before, key);
  if (arriving.count() == 1) return NearestKey(leaving, key);
  // The one at the same place among the old keys; a single one serves all.
  auto place = (arriving & ~(KeySet().set() << key)).count();
  for (int k = 0; k < 128; ++k) {
    if (leaving[k] && place-- == 0) return k;
  }
  return NearestKey(leaving, key);
}
