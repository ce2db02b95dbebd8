#include "editor/keys/computer_keys.h"

#include <algorithm>
#include <string_view>

namespace editor {
namespace {

using namespace iplug;

constexpr std::string_view kPiano = "AWSEDFTGYHUJKOL";  // semitone by semitone
constexpr int kHighestBase = 113;

// Where a key moves the lowest note; the same when it is none of those.
int MovedBase(int base, int vk) {
  switch (vk) {
    case kVK_LEFT:
      return std::max(base - 1, 0);
    case kVK_RIGHT:
      return std::min(base + 1, kHighestBase);
    case kVK_UP:
    case 'X':
      return std::clamp(base, 12, 84) + 12;
    case kVK_DOWN:
    case 'Z':
      return std::min(std::max(base, 36) - 12, 96);
    default:
      return base;
  }
}

bool MovesBase(int vk) {
  return (vk >= kVK_LEFT && vk <= kVK_DOWN) || vk == 'X' || vk == 'Z';
}

}  // namespace

bool ComputerKeys::Press(const IKeyPress& key) {
  if (mKeys.silenced) return false;
  if (MovesBase(key.VK)) {
    ReleaseAll();
    mKeys.range.letters = MovedBase(mKeys.range.letters, key.VK);
    return true;
  }
  const size_t semitones = key.VK > 0 && key.VK < 128 ? kPiano.find(static_cast<char>(key.VK)) : kPiano.npos;
  if (semitones == kPiano.npos) return false;
  const int note = mKeys.SnapToScale(mKeys.range.letters + static_cast<int>(semitones));
  if (note > 127 || mHeld.count(key.VK)) return true;
  mHeld[key.VK] = note;
  mKeys.Press(note, 127);
  return true;
}

bool ComputerKeys::Release(int vk) {
  const auto at = mHeld.find(vk);
  if (at == mHeld.end()) return false;
  const int note = at->second;
  mHeld.erase(at);
  mKeys.Release(note);
  return true;
}

void ComputerKeys::ReleaseAll() {
  while (!mHeld.empty()) Release(mHeld.begin()->first);
}

}  // namespace editor
