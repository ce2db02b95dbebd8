#pragma once

// What can be learned of the screen without opening a window on it. [UI thread]
namespace iplug::igraphics::x11 {

// The usable size of the screen that shows the view, times the factor. A view is the number of a window of
// the X server; null stands for one that isn't open yet.
void GetMonitorWorkArea(void* view, float factor, int& width, int& height);

// How much larger than usual this desktop draws everything, 1 to 2.
float GetDesktopFactor();

}  // namespace iplug::igraphics::x11
