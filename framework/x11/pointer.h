#pragma once

#include <map>

#include "framework/graphics/events.h"
#include "framework/graphics/held_pointer.h"
#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// The pointer over a window: its shape, and a place where it stays while a drag goes on without limit.
class Pointer {
 public:
  Pointer(Connection& connection, xcb_window_t window) : mConnection(connection), mWindow(window) {}

  void SetShape(ECursor shape);
  void Hide(bool hide, bool lock);
  bool IsLocked() const { return mLocked; }
  // How far the hand has moved since the last event, which this one tells. Only while locked.
  HeldPointer::Spot OnMove(int x, int y);
  void OnPosition(int x, int y) { mAt = {x, y}; }
  HeldPointer::Spot At() const { return mLocked ? mLockedAt : mAt; }

 private:
  xcb_cursor_t CursorOf(ECursor shape);
  xcb_cursor_t EmptyCursor();
  void Wear(xcb_cursor_t cursor);
  void Put(HeldPointer::Spot to);

  Connection& mConnection;
  const xcb_window_t mWindow;
  std::map<ECursor, xcb_cursor_t> mCursors;
  xcb_cursor_t mEmpty = XCB_CURSOR_NONE;
  ECursor mShape = ECursor::Arrow;
  bool mHidden = false, mLocked = false;
  HeldPointer::Spot mAt, mLockedAt;
  HeldPointer mHeld;  // while it is locked
};

}  // namespace iplug::igraphics::x11
