#pragma once

#include <string>
#include <vector>

struct SDL_Window;
union SDL_Event;

namespace iplug::igraphics {

enum class EDragMessage { Nothing, Over, Gone };

// What the desktop says of files that are being dragged but not dropped yet.
EDragMessage DragMessageOf(const SDL_Event& event);

// Whether a message of the desktop is for this window. While files are dragged, ours hasn't the focus.
bool IsMessageFor(const SDL_Event& event, SDL_Window* window);

// Brings the window to the front, also when another program has the focus.
void ActivateWindow(SDL_Window* window);

// Whether the desktop keeps the window maximized, also while it is minimized: SDL forgets that.
bool IsMaximized(SDL_Window* window);
bool IsChangeOfState(const SDL_Event& event);  // it may have become, or been, maximized

// Browsers tell of a dragged picture in a page, beside the link that it leads to. SDL doesn't ask for it, and
// ends the drag before its events are read: so this goes into an event watch.
void AskForDroppedPage(const SDL_Event& event);
std::string DroppedPageOf(const SDL_Event& event);  // as HTML; empty when this isn't it

// The links among what was just dropped. SDL itself passes on nothing but local files.
std::vector<std::string> DroppedLinksOf(const SDL_Event& event);

// Sleeps until the desktop has something to say to this window, at most so long. False: it hasn't. Costs a
// fraction of SDL's own waiting, which asks the desktop a dozen times for every wake-up.
bool WaitForDesktop(void* view, int milliseconds);

}  // namespace iplug::igraphics
