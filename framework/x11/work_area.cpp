#include "framework/x11/work_area.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <vector>

#include "framework/graphics/usable_area.h"
#include "framework/x11/surroundings.h"

namespace iplug::igraphics::x11 {
namespace {

// Numbers of a property; none when it isn't there.
std::vector<uint32_t> Numbers(Connection& x, xcb_window_t window, const char* property) {
  const std::string bytes = x.Property(window, x.Atom(property));
  std::vector<uint32_t> numbers(bytes.size() / 4);
  if (!numbers.empty()) std::memcpy(numbers.data(), bytes.data(), 4 * numbers.size());
  return numbers;
}

}  // namespace

void GetMonitorWorkArea(void* view, float factor, int& width, int& height) {
  ScreenPart free, whole{1920, 1080};  // without an X server nobody can say
  int titleBar = 0;
  Connection x;
  if (x.IsAlive()) {
    PixelRect window;
    if (view) {
      const xcb_window_t top = TopLevelOf(x, static_cast<xcb_window_t>(reinterpret_cast<uintptr_t>(view)));
      window = PlaceOf(x, top);
      const std::vector<uint32_t> frame = Numbers(x, top, "_NET_FRAME_EXTENTS");  // left, right, top, bottom
      if (frame.size() == 4) titleBar = static_cast<int>(std::min(frame[2] + frame[3], 1000u));
    }
    const PixelRect monitor = MonitorOf(x, window);
    whole = {monitor.W(), monitor.H()};
    // One row of numbers for each desktop, which all have the same panels.
    const std::vector<uint32_t> area = Numbers(x, x.Screen().root, "_NET_WORKAREA");
    if (area.size() >= 4) {
      const auto at = [&](size_t i) { return static_cast<int>(std::min(area[i], 1u << 16)); };
      const PixelRect part = monitor.Intersection(PixelRect{0, 0, at(2), at(3)}.Moved(at(0), at(1)));
      free = {part.W(), part.H()};
    } else {
      free = whole;
    }
  }
  const ScreenPart usable = UsableArea(free, whole, titleBar, factor);
  width = usable.width;
  height = usable.height;
}

// Desktops tell programs by the resolution of their fonts: 96 dots an inch are a factor of 1.
float GetDesktopFactor() {
  Connection x;
  if (!x.IsAlive()) return 1;
  constexpr std::string_view kKey = "Xft.dpi:";
  const std::string resources = x.Property(x.Screen().root, XCB_ATOM_RESOURCE_MANAGER);
  const size_t at = resources.find(kKey);
  const double dots =
      at == std::string::npos ? 96 : std::strtod(resources.c_str() + at + kKey.size(), nullptr);
  return static_cast<float>(std::clamp(std::isfinite(dots) ? dots / 96 : 1, 1.0, 2.0));
}

}  // namespace iplug::igraphics::x11
