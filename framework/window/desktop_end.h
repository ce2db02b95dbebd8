#pragma once

#include <functional>

namespace iplug::igraphics {

// What has to be done when the desktop goes away under the window, as it does when the user logs out or the
// graphics crash. Then the program ends at once: nothing that has to do with windows would ever answer again.
// Null for nothing. [UI thread]
void BeforeDesktopEnds(std::function<void()> save);

}  // namespace iplug::igraphics
