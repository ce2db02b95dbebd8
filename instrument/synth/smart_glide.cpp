/*
 * Remembers the last two chords and tells from which pitch a key of the new one should glide.
 * NoteOn gathers keys that follow each other quickly into mChord and moves the finished chord to
 * mBefore; StartOf then pairs the keys of both. Both lists stay sorted without duplicates, as the
 * binary searches and the pairing by place need it.
 */
#include "instrument/synth/smart_glide.h"

#include <algorithm>
#include <cstdlib>

SmartGlide::SmartGlide() {
  mBefore.reserve(128);
  mChord.reserve(128);
}

void SmartGlide::Clear() {
  mBefore.clear();
  mChord.clear();
  mPitches.fill(0);
}

void SmartGlide::NoteOn(int key, const std::vector<int>& held, int64_t time, double sampleRate) {
  // The time counts from the last note, not from the chord's first, so a slowly rolled chord stays
  // one as long as no single gap is too long.
  if (mChord.empty() || time - mLastNote > static_cast<int64_t>(kChordSeconds * sampleRate)) {
    if (!mChord.empty()) mBefore.swap(mChord);
    // Keys still held belong to the new chord too. They come in the order of pressing and have to
    // be sorted.
    mChord.assign(held.begin(), held.end());
    std::erase(mChord, key);
    std::sort(mChord.begin(), mChord.end());
  }
  const auto at = std::lower_bound(mChord.begin(), mChord.end(), key);
  if (at == mChord.end() || *at != key) mChord.insert(at, key);
  mLastNote = time;
}

double SmartGlide::StartOf(int key) const {
  if (mBefore.empty()) return 0;
  const auto has = [](const std::vector<int>& keys, int k) {
    return std::binary_search(keys.begin(), keys.end(), k);
  };
  if (has(mBefore, key)) return mPitches[key];  // a key of both chords stays where it is

  // Of the other keys, each new one takes the old one at the same place; those left over take the nearest.
  int place = 0, newKeys = 0, oldKeys = 0, nearest = -1, only = -1;
  // Counts the new keys below this one. From {60, 64, 67} to {60, 65, 69}, 60 is in both; 65 has
  // place 0 and starts from 64, 69 has place 1 and starts from 67.
  for (const int k : mChord) {
    if (has(mBefore, k)) continue;
    ++newKeys;
    place += k < key;
  }
  int atPlace = -1;
  for (const int k : mBefore) {
    if (has(mChord, k)) continue;
    if (oldKeys++ == place) atPlace = k;
    only = k;
    // Of two equally near keys the lower one stays, as it comes first.
    if (nearest < 0 || std::abs(k - key) < std::abs(nearest - key)) nearest = k;
  }
  if (oldKeys == 0) return 0;
  // A single new key after several old ones takes the nearest, not the lowest: 65 after {60, 64,
  // 67} starts from 64, though place 0 would give 60.
  const bool alone = newKeys == 1 && oldKeys > 1;
  const int from = oldKeys == 1 ? only : alone || atPlace < 0 ? nearest : atPlace;
  return mPitches[from];
}
