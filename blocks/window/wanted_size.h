#pragma once

#include <algorithm>

namespace blocks {

// The size that somebody has chosen for the window, in UI units, while a scale has no room for all of it.
class WantedSize {
 public:
  struct Size {
    int width = 0, height = 0;
    bool operator==(const Size&) const = default;
  };

  // What to aim at with another scale. A size that isn't the one we made was chosen meanwhile.
  Size From(const Size& now) { return From(now, now); }
  // With what was made in pixels: a maximized window comes back to these, though its scale may have changed.
  Size From(const Size& now, const Size& pixels) {
    const bool isOurs = pixels == mMade;
    Begin(isOurs ? Size{std::max(now.width, mWanted.width), std::max(now.height, mWanted.height)} : now,
          pixels);
    return mWanted;
  }
  void Made(const Size& size) { mMade = size; }
  void Begin(const Size& wanted, const Size& made) {
    mWanted = wanted;
    mMade = made;
  }

 private:
  Size mWanted, mMade;
};

}  // namespace blocks
