#pragma once

// What can be learned of the screen that a window is on, before there is one and after. [UI thread]
namespace iplug::igraphics {

struct ScreenPart {
  int width = 0, height = 0;
};

// The room for a window's inside: `free` is the screen without panels, `whole` all of it, `titleBar` what the
// window's frame needs (0: unknown).
ScreenPart UsableArea(ScreenPart free, ScreenPart whole, int titleBar, float factor);

// The usable size of the screen that shows the view, times the factor. A view is the number of a window of
// the X server; null stands for one that isn't open yet.
void GetMonitorWorkArea(void* view, float factor, int& width, int& height);

}  // namespace iplug::igraphics
