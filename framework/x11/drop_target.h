#pragma once

#include <functional>
#include <string>
#include <vector>

#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// Paths of local files, and links to others, from a list of addresses as desktops pass it on.
std::vector<std::string> DroppedPaths(const std::string& list);

// Files that are dragged over the window and dropped there.
class DropTarget {
 public:
  struct Ears {
    std::function<void(bool over)> hover;
    std::function<void(const std::vector<std::string>& paths, int x, int y)> drop;
  };
  DropTarget(Connection& connection, xcb_window_t window, Ears ears);

  void OnMessage(const xcb_client_message_event_t& message);
  void OnSelectionNotify(const xcb_selection_notify_event_t& event);

 private:
  void OnEnter(const uint32_t* data);
  void Answer(const char* what, uint32_t accepted, uint32_t lastWord);

  Connection& mConnection;
  const xcb_window_t mWindow;
  const Ears mEars;
  xcb_window_t mSource = XCB_WINDOW_NONE;  // of what is over the window now
  bool mHasFiles = false;
  uint32_t mPlace = 0;  // on the screen
};

}  // namespace iplug::igraphics::x11
