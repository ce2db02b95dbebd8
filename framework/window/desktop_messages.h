#pragma once

#include <string>
#include <vector>

union SDL_Event;

namespace iplug::igraphics {

enum class EDragMessage { Nothing, Over, Gone };

// What the desktop says of files that are being dragged but not dropped yet.
EDragMessage DragMessageOf(const SDL_Event& event);

// The links among what was just dropped. SDL itself passes on nothing but local files.
std::vector<std::string> DroppedLinksOf(const SDL_Event& event);

// Sleeps until the desktop has something to say to this window, at most so long. False: it hasn't. Costs a
// fraction of SDL's own waiting, which asks the desktop a dozen times for every wake-up.
bool WaitForDesktop(void* view, int milliseconds);

}  // namespace iplug::igraphics
