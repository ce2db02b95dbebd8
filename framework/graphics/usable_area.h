#pragma once

#include <algorithm>
#include <cmath>

namespace iplug::igraphics {

struct ScreenPart {
  int width = 0, height = 0;
};

// The room for a window's inside, times the factor: `free` is the screen without panels, `whole` all of it,
// `titleBar` what the window's frame needs (0: unknown).
inline ScreenPart UsableArea(ScreenPart free, ScreenPart whole, int titleBar, float factor) {
  if (free.width <= 0 || free.height <= 0) free = {whole.width, std::max(200, whole.height - 100)};
  int allowance = std::max(45, titleBar);
  if (allowance > 160) allowance = 65;  // no title bar is that high: a wrong answer
  if (factor <= 0.01f || !std::isfinite(factor)) factor = 1;
  const auto times = [&](int pixels) {
    return static_cast<int>(std::floor(static_cast<float>(pixels) * factor));
  };
  return {times(std::max(300, free.width)), times(std::max(200, free.height - allowance))};
}

}  // namespace iplug::igraphics
