#pragma once

#include <span>
#include <vector>

#include "framework/graphics/pixels.h"

namespace iplug::igraphics {

// The parts of a picture that have to be painted again: few rectangles, joined where that costs little.
class Damage {
 public:
  void Add(PixelRect part) {
    if (part.Empty()) return;
    for (size_t i = 0; i < mParts.size();) {
      const PixelRect both = mParts[i].Union(part);
      if (both.Area() > (mParts[i].Area() + part.Area()) * 5 / 4 + kSmall) {
        ++i;
        continue;
      }
      part = both;  // bigger now: it may reach others
      mParts[i] = mParts.back();
      mParts.pop_back();
      i = 0;
    }
    mParts.push_back(part);
    if (mParts.size() > kMaxParts) {
      for (const PixelRect& other : mParts) part = part.Union(other);
      mParts.assign(1, part);
    }
  }
  void Add(const Damage& other) {
    for (const PixelRect& part : other.mParts) Add(part);
  }
  void Clear() { mParts.clear(); }
  bool Empty() const { return mParts.empty(); }
  bool Holds(const PixelRect& part) const {
    return part.Empty() ||
           std::any_of(mParts.begin(), mParts.end(), [&](const PixelRect& p) { return p.Contains(part); });
  }
  std::span<const PixelRect> Parts() const { return mParts; }

 private:
  static constexpr int64_t kSmall = 4000;  // pixels that cost less than another round
  static constexpr size_t kMaxParts = 160;
  std::vector<PixelRect> mParts;
};

}  // namespace iplug::igraphics
