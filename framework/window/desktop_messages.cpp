#include "framework/window/desktop_messages.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <poll.h>

#include <X11/Xlib.h>  // its macros get along with no other header of ours

#include <string_view>

namespace iplug::igraphics {

EDragMessage DragMessageOf(const SDL_Event& event) {
  const SDL_SysWMmsg* message = event.syswm.msg;
  if (!message || message->subsystem != SDL_SYSWM_X11) return EDragMessage::Nothing;
  const XEvent& x = message->msg.x11.event;
  char* name = x.type == ClientMessage ? XGetAtomName(x.xclient.display, x.xclient.message_type) : nullptr;
  if (!name) return EDragMessage::Nothing;
  const std::string_view kind = name;
  const EDragMessage answer = kind == "XdndPosition"                      ? EDragMessage::Over
                              : kind == "XdndLeave" || kind == "XdndDrop" ? EDragMessage::Gone
                                                                          : EDragMessage::Nothing;
  XFree(name);
  return answer;
}

bool WaitForDesktop(void* view, int milliseconds) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  const bool known =
      view && SDL_GetWindowWMInfo(static_cast<SDL_Window*>(view), &info) && info.subsystem == SDL_SYSWM_X11;
  if (!known) return SDL_WaitEventTimeout(nullptr, milliseconds);
  Display* display = info.info.x11.display;
  if (SDL_HasEvents(SDL_FIRSTEVENT, SDL_LASTEVENT) || XEventsQueued(display, QueuedAfterFlush) > 0)
    return true;
  pollfd socket{ConnectionNumber(display), POLLIN, 0};
  return poll(&socket, 1, milliseconds) != 0;
}

}  // namespace iplug::igraphics
