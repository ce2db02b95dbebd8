#pragma once

#include <map>

#include "framework/graphics/events.h"
#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// The pointer over a window: its shape, and a place where it stays while a drag goes on without limit.
class Pointer {
 public:
  Pointer(Connection& connection, xcb_window_t window) : mConnection(connection), mWindow(window) {}

  void SetShape(ECursor shape);
  void Hide(bool hide, bool lock);
  bool IsLocked() const { return mLocked; }
  struct Way {
    int dX = 0, dY = 0;
  };
  // How far the hand has moved since the last event, which this one tells. Only while locked.
  Way OnMove(const xcb_motion_notify_event_t& event);
  void OnPosition(int x, int y) {
    mX = x;
    mY = y;
  }
  int X() const { return mLocked ? mLockedX : mX; }
  int Y() const { return mLocked ? mLockedY : mY; }

 private:
  xcb_cursor_t CursorOf(ECursor shape);
  xcb_cursor_t EmptyCursor();
  void Wear(xcb_cursor_t cursor);
  void Return();

  Connection& mConnection;
  const xcb_window_t mWindow;
  std::map<ECursor, xcb_cursor_t> mCursors;
  xcb_cursor_t mEmpty = XCB_CURSOR_NONE;
  ECursor mShape = ECursor::Arrow;
  bool mHidden = false, mLocked = false;
  int mX = 0, mY = 0, mLockedX = 0, mLockedY = 0;
  uint32_t mReturned = 0;  // the request that brought it back last; what is older still counts from mX, mY
};

}  // namespace iplug::igraphics::x11
