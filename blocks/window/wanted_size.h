#pragma once

#include <algorithm>

namespace blocks {

// The size that somebody has chosen for the window, in UI units. It stays while a scale has no room for all
// of it, and while the desktop fills the screen with the window.
class WantedSize {
 public:
  struct Size {
    int width = 0, height = 0;
    bool operator==(const Size&) const = default;
  };

  const Size& Get() const { return mWanted; }
  void Want(const Size& size) { mWanted = size; }
  void Made(const Size& size) { mMade = size; }  // what has come of it
  // True: the window isn't as we made it, or as the least that it can be. So somebody has chosen its size
  // meanwhile, and that is wanted now.
  bool Follow(const Size& now, const Size& made, const Size& least) {
    if (made == Size{std::max(mMade.width, least.width), std::max(mMade.height, least.height)}) return false;
    mWanted = now;
    mMade = made;
    return true;
  }

 private:
  Size mWanted, mMade;
};

}  // namespace blocks
