#pragma once

#include <bitset>

// When one chord follows another, each new note glides from an old one of its own: low ones from low ones,
// high ones from high ones.
using KeySet = std::bitset<128>;

// The key of the chord before that this key of the new one comes from. A key of both comes from itself; -1
// when there was no chord.
int PairedKey(const KeySet& before, const KeySet& now, int key);

// The nearest key of a set, the lower one of two; -1 when it is empty.
int NearestKey(const KeySet& keys, int key);
