#include "framework/window/desktop_messages.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <poll.h>

#include <X11/Xlib.h>  // its macros get along with no other header of ours

#include <sstream>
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

std::vector<std::string> DroppedLinksOf(const SDL_Event& event) {
  std::vector<std::string> links;
  const SDL_SysWMmsg* message = event.syswm.msg;
  if (!message || message->subsystem != SDL_SYSWM_X11 || message->msg.x11.event.type != SelectionNotify)
    return links;
  const XSelectionEvent& selection = message->msg.x11.event.xselection;
  if (selection.property == 0 || selection.selection != XInternAtom(selection.display, "XdndSelection", 0))
    return links;

  Atom type = 0;
  int format = 0;
  unsigned long count = 0, left = 0;
  unsigned char* data = nullptr;
  constexpr long kMaxWords = 1 << 16;
  XGetWindowProperty(selection.display, selection.requestor, selection.property, 0, kMaxWords, 0,
                     AnyPropertyType, &type, &format, &count, &left, &data);
  std::istringstream lines(data && format == 8 ? std::string(reinterpret_cast<char*>(data), count)
                                               : std::string());
  for (std::string line; std::getline(lines, line);) {
    while (!line.empty() && (line.back() == '\r' || line.back() == '\0')) line.pop_back();
    if (line.starts_with("http://") || line.starts_with("https://")) links.push_back(line);
  }
  if (data) XFree(data);
  return links;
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
