#pragma once

#include <string>

#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// Text that programs copy and paste.
class Clipboard {
 public:
  Clipboard(Connection& connection, xcb_window_t window) : mConnection(connection), mWindow(window) {}

  std::string Get();
  void Set(const std::string& text);
  // Looks what is there before anybody pastes it. It may lie with the host, or with another of our windows:
  // these can't answer while Get waits.
  void LookAhead();
  void OnSelectionNotify(const xcb_selection_notify_event_t& event);  // what was asked for has come
  void OnSelectionRequest(const xcb_selection_request_event_t& event);
  void OnSelectionClear() { mIsOurs = false; }  // somebody else has copied

 private:
  xcb_atom_t Name() { return mConnection.Atom("CLIPBOARD"); }
  xcb_atom_t Text() { return mConnection.Atom("UTF8_STRING"); }
  xcb_atom_t Place() { return mConnection.Atom("PASTED_TEXT"); }

  Connection& mConnection;
  const xcb_window_t mWindow;
  std::string mText;  // ours, or what was there at the last look
  bool mIsOurs = false;
};

}  // namespace iplug::igraphics::x11
