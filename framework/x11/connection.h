#pragma once

#include <xcb/xcb.h>

#include <cstdlib>
#include <deque>
#include <map>
#include <memory>
#include <string>

namespace iplug::igraphics::x11 {

struct Free {
  void operator()(void* memory) const { std::free(memory); }
};
// What the server answers; null after an error, such as a window that somebody has closed.
template <class T>
using Reply = std::unique_ptr<T, Free>;
using Event = std::unique_ptr<xcb_generic_event_t, Free>;

// A line of our own to the display that the environment names. Errors are reported here and end nothing: the
// process belongs to others. [UI thread]
class Connection {
 public:
  Connection();
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  bool IsAlive() const { return mScreen && !xcb_connection_has_error(mConnection); }
  operator xcb_connection_t*() const { return mConnection; }
  const xcb_screen_t& Screen() const { return *mScreen; }  // only while it has ever been alive
  int Socket() const { return xcb_get_file_descriptor(mConnection); }
  void Flush() const { xcb_flush(mConnection); }

  xcb_atom_t Atom(const std::string& name);
  // A property as bytes; at most 4 MB.
  std::string Property(xcb_window_t window, xcb_atom_t name, bool remove = false);

  // The next event that has come; null when there is none.
  Event Next();
  // Looks at the one behind it, without taking it.
  const xcb_generic_event_t* Peek();
  // Waits for an event that `wanted` takes; the others stay for Next, in their order.
  template <class Wanted>
  Event Wait(int milliseconds, Wanted wanted);

 private:
  bool WaitForData(int64_t until) const;
  static int64_t Now();

  xcb_connection_t* mConnection;
  const xcb_screen_t* mScreen = nullptr;
  std::map<std::string, xcb_atom_t> mAtoms;
  std::deque<Event> mWaiting;
};

template <class Wanted>
Event Connection::Wait(int milliseconds, Wanted wanted) {
  Flush();
  const int64_t until = Now() + milliseconds;
  do {
    while (Event event{xcb_poll_for_event(mConnection)}) {
      if (wanted(*event)) return event;
      mWaiting.push_back(std::move(event));
    }
  } while (WaitForData(until));
  return nullptr;
}

}  // namespace iplug::igraphics::x11
