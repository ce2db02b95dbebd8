#pragma once

#include <span>
#include <vector>

#include "framework/graphics/pixels.h"

namespace iplug::igraphics {

// The parts of a picture that have to be painted again: few rectangles, joined where that costs little.
class Damage {
 public:
  void Add(const PixelRect& part) { Add(part, part.Area()); }
  void Add(const Damage& other) {
    for (size_t i = 0; i < other.mParts.size(); ++i) Add(other.mParts[i], other.mWanted[i]);
  }
  void Clear() {
    mParts.clear();
    mWanted.clear();
  }
  bool Empty() const { return mParts.empty(); }
  bool Holds(const PixelRect& part) const {
    return part.Empty() ||
           std::any_of(mParts.begin(), mParts.end(), [&](const PixelRect& p) { return p.Contains(part); });
  }
  std::span<const PixelRect> Parts() const { return mParts; }

 private:
  static constexpr int64_t kSmall = 4000;  // pixels that cost less than another round
  static constexpr size_t kMaxParts = 160;

  void Add(PixelRect part, int64_t wanted) {
    if (part.Empty()) return;
    for (size_t i = 0; i < mParts.size();) {
      const PixelRect both = mParts[i].Union(part);
      if (both.Area() > (mWanted[i] + wanted) * 5 / 4 + kSmall && !mParts[i].Contains(part)) {
        ++i;
        continue;
      }
      wanted = std::min(wanted + mWanted[i], both.Area());
      part = both;  // bigger now: it may reach others
      Drop(i);
      i = 0;
    }
    mParts.push_back(part);
    mWanted.push_back(wanted);
    if (mParts.size() <= kMaxParts) return;
    for (const PixelRect& other : mParts) part = part.Union(other);
    mParts.assign(1, part);
    mWanted.assign(1, part.Area());
  }
  void Drop(size_t i) {
    mParts[i] = mParts.back();
    mWanted[i] = mWanted.back();
    mParts.pop_back();
    mWanted.pop_back();
  }

  std::vector<PixelRect> mParts;
  std::vector<int64_t> mWanted;  // of each, the pixels that were asked for: what was joined adds others
};

}  // namespace iplug::igraphics
