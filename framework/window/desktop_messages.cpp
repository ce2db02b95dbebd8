/*
 * Talks to the X11 desktop beneath SDL, through the raw messages that SDL wraps in its events. A
 * drop makes AskForDroppedPage request the HTML form; the answer comes later as a SelectionNotify,
 * which DroppedPageOf reads, while DroppedLinksOf reads the answers in other forms. The remaining
 * functions follow or change the window's state and wait on the display's socket. Where the window
 * isn't an X11 one, they answer no or leave the work to SDL.
 */
#include "framework/window/desktop_messages.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <poll.h>

#include <X11/Xatom.h>
#include <X11/Xlib.h>  // its macros get along with no other header of ours

#include <algorithm>
#include <span>
#include <sstream>
#include <string_view>

namespace iplug::igraphics {

// The event has to be an SDL_SYSWMEVENT: unlike MessageIn, this reads its message without a look
// at the type.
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
  // `kind` points into this memory, so the answer has to be found before it is freed.
  XFree(name);
  return answer;
}

namespace {

constexpr char kPage[] = "text/html", kState[] = "_NET_WM_STATE";

const XEvent* MessageIn(const SDL_Event& event) {
  const SDL_SysWMmsg* message = event.type == SDL_SYSWMEVENT ? event.syswm.msg : nullptr;
  return message && message->subsystem == SDL_SYSWM_X11 ? &message->msg.x11.event : nullptr;
}

bool GetX11(SDL_Window* window, SDL_SysWMinfo& info) {
  // SDL fills in the info only when it is told which version of the structure the program was
  // built with.
  SDL_VERSION(&info.version);
  return window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
}

// What was dropped, if the event brings it: as a page, or as anything else.
std::string DroppedTextOf(const SDL_Event& event, bool asPage) {
  const XEvent* x = MessageIn(event);
  if (!x || x->type != SelectionNotify) return {};
  const XSelectionEvent& selection = x->xselection;
  // Tells the answer to AskForDroppedPage from answers in another form.
  const bool isPage = selection.target == XInternAtom(selection.display, kPage, 0);
  // A property of 0 means that the other program couldn't deliver.
  if (selection.property == 0 || isPage != asPage ||
      selection.selection != XInternAtom(selection.display, "XdndSelection", 0))
    return {};
  Atom type = 0;
  int format = 0;
  unsigned long count = 0, left = 0;
  unsigned char* data = nullptr;
  // Counted in units of 32 bits: 65536 of them are 256 KiB, and what goes beyond is cut.
  constexpr long kMaxWords = 1 << 16;
  XGetWindowProperty(selection.display, selection.requestor, selection.property, 0, kMaxWords, 0,
                     AnyPropertyType, &type, &format, &count, &left, &data);
  std::string text;
  if (data && format == 8) text.assign(reinterpret_cast<char*>(data), count);
  if (data) XFree(data);
  return text;
}

}  // namespace

bool IsMessageFor(const SDL_Event& event, SDL_Window* window) {
  const XEvent* x = MessageIn(event);
  SDL_SysWMinfo info;
  return x && GetX11(window, info) && x->xany.window == info.info.x11.window;
}

void ActivateWindow(SDL_Window* window) {
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
  SDL_SysWMinfo info;
  if (!GetX11(window, info)) return;
  // Desktops keep programs from stealing the focus, but a switcher of windows may give it.
  constexpr long kFromSwitcher = 2;
  Display* display = info.info.x11.display;
  XEvent message{};
  message.xclient.type = ClientMessage;
  message.xclient.window = info.info.x11.window;
  message.xclient.message_type = XInternAtom(display, "_NET_ACTIVE_WINDOW", 0);
  message.xclient.format = 32;
  message.xclient.data.l[0] = kFromSwitcher;
  // Window managers listen at the root window with these masks, not at the window itself.
  XSendEvent(display, DefaultRootWindow(display), 0, SubstructureRedirectMask | SubstructureNotifyMask,
             &message);
  // Otherwise the message could lie in Xlib's buffer until some later call sends it.
  XFlush(display);
}

bool IsMaximized(SDL_Window* window) {
  SDL_SysWMinfo info;
  if (!GetX11(window, info)) return SDL_GetWindowFlags(window) & SDL_WINDOW_MAXIMIZED;
  Display* display = info.info.x11.display;
  Atom type = 0;
  int format = 0;
  unsigned long count = 0, left = 0;
  unsigned char* data = nullptr;
  constexpr long kMaxStates = 64;
  XGetWindowProperty(display, info.info.x11.window, XInternAtom(display, kState, 0), 0, kMaxStates, 0,
                     XA_ATOM, &type, &format, &count, &left, &data);
  // Xlib hands out items of format 32 as longs, which is the size of an Atom. Without the property
  // the list is empty and the answer is no.
  const std::span states(reinterpret_cast<const Atom*>(data), data && format == 32 ? count : 0);
  const auto has = [&](const char* name) {
    return std::find(states.begin(), states.end(), XInternAtom(display, name, 0)) != states.end();
  };
  // A window stretched in one direction alone doesn't count.
  const bool answer = has("_NET_WM_STATE_MAXIMIZED_HORZ") && has("_NET_WM_STATE_MAXIMIZED_VERT");
  if (data) XFree(data);
  return answer;
}

bool IsChangeOfState(const SDL_Event& event) {
  const XEvent* x = MessageIn(event);
  return x && x->type == PropertyNotify && x->xproperty.atom == XInternAtom(x->xproperty.display, kState, 0);
}

void AskForDroppedPage(const SDL_Event& event) {
  const XEvent* x = MessageIn(event);
  if (!x || x->type != ClientMessage) return;
  const XClientMessageEvent& message = x->xclient;
  if (message.message_type != XInternAtom(message.display, "XdndDrop", 0)) return;
  // The other program writes the page into the named property of our window and a SelectionNotify
  // tells of it. In an XdndDrop, l[2] is the time of the drop, which the request has to carry.
  XConvertSelection(message.display, XInternAtom(message.display, "XdndSelection", 0),
                    XInternAtom(message.display, kPage, 0), XInternAtom(message.display, "VELMORA_PAGE", 0),
                    message.window, static_cast<Time>(message.data.l[2]));
}

// Some write it with two bytes a character. An address needs only the lower ones.
std::string DroppedPageOf(const SDL_Event& event) {
  std::string page = DroppedTextOf(event, true);
  // In two bytes, '<' comes as 3C 00 and is left as 3C; FF and FE are the mark at the start.
  std::erase_if(page, [](char c) { return c == '\0' || c == '\xFF' || c == '\xFE'; });
  return page;
}

std::vector<std::string> DroppedLinksOf(const SDL_Event& event) {
  std::vector<std::string> links;
  std::istringstream lines(DroppedTextOf(event, false));
  // Lines may end in \r\n, of which getline takes the \n; the rest is trimmed before the line is
  // judged.
  for (std::string line; std::getline(lines, line);) {
    while (!line.empty() && (line.back() == '\r' || line.back() == '\0')) line.pop_back();
    if (line.starts_with("http://") || line.starts_with("https://")) links.push_back(line);
  }
  return links;
}

bool WaitForDesktop(void* view, int milliseconds) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  const bool known =
      view && SDL_GetWindowWMInfo(static_cast<SDL_Window*>(view), &info) && info.subsystem == SDL_SYSWM_X11;
  // With null for the event, SDL leaves it in the queue for the caller to poll.
  if (!known) return SDL_WaitEventTimeout(nullptr, milliseconds);
  Display* display = info.info.x11.display;
  // What has been read already no longer makes the socket readable, so poll would sleep over it.
  // This also sends our own waiting requests.
  if (SDL_HasEvents(SDL_FIRSTEVENT, SDL_LASTEVENT) || XEventsQueued(display, QueuedAfterFlush) > 0)
    return true;
  pollfd socket{ConnectionNumber(display), POLLIN, 0};
  // Zero means that time ran out. An error, such as a signal that breaks the sleep, counts as
  // something to look at.
  return poll(&socket, 1, milliseconds) != 0;
}

}  // namespace iplug::igraphics
