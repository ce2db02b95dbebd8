/*
 * Wraps one xcb connection: it finds the screen, caches atoms, reads properties and hands out
 * events. Wait, in the header, puts events it doesn't want into mWaiting; Next and Peek serve that
 * queue before they poll xcb, which keeps the order of arrival.
 */
#include "framework/x11/connection.h"

#include <poll.h>

#include <chrono>

namespace iplug::igraphics::x11 {

Connection::Connection() {
  int number = 0;
  mConnection = xcb_connect(nullptr, &number);
  // mScreen stays null here, so IsAlive is false.
  if (xcb_connection_has_error(mConnection)) return;
  for (auto screens = xcb_setup_roots_iterator(xcb_get_setup(mConnection)); screens.rem > 0;
       xcb_screen_next(&screens)) {
    // The first screen is the fallback. With number 1, the first pass takes screen 0 and counts
    // down to 0, the second takes screen 1 and stops.
    if (!mScreen || number == 0) mScreen = screens.data;
    if (number-- == 0) break;
  }
}

Connection::~Connection() {
  xcb_disconnect(mConnection);
}

xcb_atom_t Connection::Atom(const std::string& name) {
  xcb_atom_t& atom = mAtoms[name];
  // A failed request leaves the entry at none, so the next call asks again.
  if (atom == XCB_ATOM_NONE) {
    const auto cookie = xcb_intern_atom(mConnection, 0, static_cast<uint16_t>(name.size()), name.data());
    const Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(mConnection, cookie, nullptr));
    if (reply) atom = reply->atom;
  }
  return atom;
}

std::string Connection::Property(xcb_window_t window, xcb_atom_t name, bool remove) {
  // Counted in words of four bytes: 1048576 of them are 4 MB.
  constexpr uint32_t kMostWords = 1 << 20;
  const auto cookie = xcb_get_property(mConnection, remove, window, name, XCB_ATOM_ANY, 0, kMostWords);
  const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(mConnection, cookie, nullptr));
  if (!reply) return {};
  return {static_cast<const char*>(xcb_get_property_value(reply.get())),
          static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

Event Connection::Next() {
  if (mWaiting.empty()) return Event(xcb_poll_for_event(mConnection));
  Event event = std::move(mWaiting.front());
  mWaiting.pop_front();
  return event;
}

const xcb_generic_event_t* Connection::Peek() {
  if (mWaiting.empty()) {
    Event event(xcb_poll_for_event(mConnection));
    if (!event) return nullptr;
    mWaiting.push_back(std::move(event));
  }
  return mWaiting.front().get();
}

int64_t Connection::Now() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

bool Connection::WaitForData(int64_t until) const {
  const int64_t left = until - Now();
  pollfd socket{Socket(), POLLIN, 0};
  // A negative timeout would make poll wait forever, so left is checked first.
  return left > 0 && IsAlive() && poll(&socket, 1, static_cast<int>(left)) > 0;
}

}  // namespace iplug::igraphics::x11
