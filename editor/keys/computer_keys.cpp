/*
 * Turns typed letters into notes and moves the range they play. Press first looks for a key that
 * moves the lowest note, then for one of the piano's letters, and stores each started note in
 * mHeld, so Release ends that note whatever the range or scale is by then.
 */
#include "editor/keys/computer_keys.h"

#include <algorithm>

namespace editor {
namespace {

using namespace iplug;

// The fifteenth key lies 14 semitones above the lowest, and 113 + 14 = 127, the highest note.
constexpr int kHighestBase = 113;

// Where a key moves the lowest note; the same when it is none of those.
int MovedBase(int base, int place) {
  switch (place) {
    case kVK_LEFT:
      return std::max(base - 1, 0);
    case kVK_RIGHT:
      return std::min(base + 1, kHighestBase);
    case kVK_UP:
    case 'X':
      // Octave steps land between 24 and 96: 60 goes to 72, and 5 goes to 24.
      return std::clamp(base, 12, 84) + 12;
    case kVK_DOWN:
    case 'Z':
      return std::min(std::max(base, 36) - 12, 96);
    default:
      return base;
  }
}

bool MovesBase(int place) {
  return (place >= kVK_LEFT && place <= kVK_DOWN) || place == 'X' || place == 'Z';
}

}  // namespace

bool ComputerKeys::Press(const IKeyPress& key) {
  if (mKeys.silenced) return false;
  const int place = key.Place() > 0 ? key.Place() : key.VK >= kVK_LEFT && key.VK <= kVK_DOWN ? key.VK : 0;
  if (MovesBase(place)) {
    ReleaseAll();
    mKeys.range.letters = MovedBase(mKeys.range.letters, place);
    return true;
  }
  const auto& piano = KeyRange::kLetterKeys;
  const size_t semitones = place > 0 && place < 128 ? piano.find(static_cast<char>(place)) : piano.npos;
  if (semitones == piano.npos) return false;
  const int note = mKeys.SnapToScale(mKeys.range.letters + static_cast<int>(semitones));
  // A repeated press of a held key is still consumed, but must not start its note twice.
  if (note > 127 || mHeld.count(place)) return true;
  mHeld[place] = note;
  mKeys.Press(note, 127);
  return true;
}

bool ComputerKeys::Release(int place) {
  const auto at = mHeld.find(place);
  if (at == mHeld.end()) return false;
  const int note = at->second;
  // ReleaseAll loops until the map is empty, so it relies on this erase.
  mHeld.erase(at);
  mKeys.Release(note);
  return true;
}

void ComputerKeys::ReleaseAll() {
  while (!mHeld.empty()) Release(mHeld.begin()->first);
}

}  // namespace editor
