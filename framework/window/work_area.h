#pragma once

#include "framework/graphics/usable_area.h"

// What the window can learn of the screen it is on. A view is what IGraphics::GetWindow returns; null stands
// for a window that isn't open yet. [UI thread]
namespace iplug::igraphics {

// The usable size of the screen that shows the view, times the factor.
void GetMonitorWorkArea(void* view, float factor, int& width, int& height);

// How much larger than usual this desktop draws everything, 1 to 2.
float GetDesktopFactor();

// Returns the screen's size times `scale`; false when there is no window to switch.
bool SetPlatformWindowFullScreen(void* view, bool on, int& width, int& height, float scale);

}  // namespace iplug::igraphics
