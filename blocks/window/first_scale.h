#pragma once

#include <algorithm>

namespace blocks {

// A window on its first start: all of it is in sight, if that can still be read.
inline constexpr int kFirstWidth = 1740, kFirstHeight = 1154;  // UI units

// In pixels a unit, for the room that the screen has in pixels. Dense screens have a desktop's factor
// above 1.
inline float FirstScale(int screenWidth, int screenHeight, float desktopFactor = 1) {
  constexpr float kLeast = 0.75f;  // smaller can't be read; the canvas scrolls instead
  const float byWidth = static_cast<float>(screenWidth) / kFirstWidth;
  const float byHeight = static_cast<float>(screenHeight) / kFirstHeight;
  return std::max(std::min({desktopFactor, byWidth, std::max(byHeight, kLeast * desktopFactor)}), 0.25f);
}

}  // namespace blocks
