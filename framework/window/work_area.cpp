/*
 * Measures a window's screen through SDL and scales the sizes for the caller. The size query
 * starts video itself and so works before a window exists; the full-screen switch needs an open
 * one. A failed query is not reported but replaced by a fallback.
 */
#include "framework/window/work_area.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

namespace iplug::igraphics {
namespace {

// Screens can be asked for before the first window opens.
class Video {
 public:
  // SDL counts these starts, so the matching quit leaves video running for a window that is
  // already open.
  Video() : mIsOn(SDL_InitSubSystem(SDL_INIT_VIDEO) == 0) {}
  ~Video() {
    if (mIsOn) SDL_QuitSubSystem(SDL_INIT_VIDEO);
  }

 private:
  bool mIsOn;
};

// NaN fails the comparison too, so it also gives 1.
float OrOne(float factor) {
  return factor > 0.01f && std::isfinite(factor) ? factor : 1;
}

// Rounds down: 1366 at 1.25 is 1707.5 and gives 1707.
int Times(int pixels, float factor) {
  return static_cast<int>(std::floor(static_cast<float>(pixels) * factor));
}

}  // namespace

void GetMonitorWorkArea(void* view, float factor, int& width, int& height) {
  const Video video;
  SDL_Window* window = static_cast<SDL_Window*>(view);
  const int display = window ? std::max(0, SDL_GetWindowDisplayIndex(window)) : 0;
  SDL_Rect free{}, whole{};
  if (SDL_GetDisplayUsableBounds(display, &free) != 0) free = {};
  if (SDL_GetDisplayBounds(display, &whole) != 0) whole = {};
  int top = 0, left = 1, bottom = 0, right = 1;  // of a window that isn't open yet: a thin frame
  if (window && SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right) != 0)
    top = left = bottom = right = 0;
  // The side borders come off here, stopping at zero; top and bottom go to UsableArea.
  free.w -= std::min(left + right, free.w);
  const ScreenPart area = UsableArea({free.w, free.h}, {whole.w, whole.h}, top + bottom, factor);
  width = area.width;
  height = area.height;
}

bool SetPlatformWindowFullScreen(void* view, bool on, int& width, int& height, float scale) {
  SDL_Window* window = static_cast<SDL_Window*>(view);
  if (!window) return false;
  const bool isOn = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN_DESKTOP;
  if (on != isOn) SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  SDL_Rect whole{};
  // Without a usable size 1920 by 1080 stands in, which a scale of 0.5 makes 960 by 540.
  if (SDL_GetDisplayBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &whole) != 0 || whole.w <= 0 ||
      whole.h <= 0) {
    whole = {0, 0, 1920, 1080};
  }
  width = Times(whole.w, OrOne(scale));
  height = Times(whole.h, OrOne(scale));
  return true;
}

}  // namespace iplug::igraphics
