#include "framework/window/desktop_end.h"

#include <cstdlib>
#include <utility>

#include <X11/Xlib.h>  // its macros get along with no other header of ours

namespace iplug::igraphics {

void BeforeDesktopEnds(std::function<void()> save) {
  static std::function<void()> last;
  last = std::move(save);
  XSetIOErrorHandler([](Display*) -> int {
    if (const auto now = std::exchange(last, nullptr)) now();
    std::_Exit(0);
  });
}

}  // namespace iplug::igraphics
