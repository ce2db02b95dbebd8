#pragma once

#include "framework/graphics/pixels.h"
#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// The one on the desktop that it is in, or is.
xcb_window_t TopLevelOf(Connection& x, xcb_window_t window);
// Where it lies on the desktop; empty when it is gone.
PixelRect PlaceOf(Connection& x, xcb_window_t window);
// The monitor that shows most of this part of the desktop; without one, the first.
PixelRect MonitorOf(Connection& x, const PixelRect& part);

}  // namespace iplug::igraphics::x11
