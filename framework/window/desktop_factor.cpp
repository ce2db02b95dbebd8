#include <X11/Xlib.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "framework/window/work_area.h"

namespace iplug::igraphics {

// Desktops tell programs by the resolution of their fonts: 96 dots an inch are a factor of 1.
float GetDesktopFactor() {
  Display* display = XOpenDisplay(nullptr);
  if (!display) return 1;
  const char* dots = XGetDefault(display, "Xft", "dpi");
  const double factor = dots ? std::strtod(dots, nullptr) / 96 : 1;
  XCloseDisplay(display);
  return std::isfinite(factor) ? static_cast<float>(std::clamp(factor, 1.0, 2.0)) : 1;
}

}  // namespace iplug::igraphics
