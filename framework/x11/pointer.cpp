#include "framework/x11/pointer.h"

#include <cstdlib>

namespace iplug::igraphics::x11 {

// The arrow is the host's own. The others are the server's: pictures of a font that every server has.
xcb_cursor_t Pointer::CursorOf(ECursor shape) {
  if (shape == ECursor::Arrow) return XCB_CURSOR_NONE;
  xcb_cursor_t& cursor = mCursors[shape];
  if (cursor != XCB_CURSOR_NONE) return cursor;
  const uint16_t glyph = shape == ECursor::Hand ? 60 : shape == ECursor::SizeWE ? 108 : 14;
  const xcb_font_t font = xcb_generate_id(mConnection);
  xcb_open_font(mConnection, font, 6, "cursor");
  cursor = xcb_generate_id(mConnection);
  xcb_create_glyph_cursor(mConnection, cursor, font, font, glyph, glyph + 1, 0, 0, 0, 0xffff, 0xffff, 0xffff);
  xcb_close_font(mConnection, font);
  return cursor;
}

xcb_cursor_t Pointer::EmptyCursor() {
  if (mEmpty != XCB_CURSOR_NONE) return mEmpty;
  const xcb_pixmap_t nothing = xcb_generate_id(mConnection);
  const xcb_gcontext_t pen = xcb_generate_id(mConnection);
  const uint32_t black = 0;
  const xcb_rectangle_t all{0, 0, 1, 1};
  xcb_create_pixmap(mConnection, 1, nothing, mWindow, 1, 1);
  xcb_create_gc(mConnection, pen, nothing, XCB_GC_FOREGROUND, &black);
  xcb_poly_fill_rectangle(mConnection, nothing, pen, 1, &all);
  mEmpty = xcb_generate_id(mConnection);
  xcb_create_cursor(mConnection, mEmpty, nothing, nothing, 0, 0, 0, 0, 0, 0, 0, 0);
  xcb_free_gc(mConnection, pen);
  xcb_free_pixmap(mConnection, nothing);
  return mEmpty;
}

void Pointer::Wear(xcb_cursor_t cursor) {
  xcb_change_window_attributes(mConnection, mWindow, XCB_CW_CURSOR, &cursor);
  mConnection.Flush();
}

void Pointer::SetShape(ECursor shape) {
  if (shape == mShape) return;
  mShape = shape;
  if (!mHidden) Wear(CursorOf(shape));
}

void Pointer::Hide(bool hide, bool lock) {
  if (lock && !mLocked) {
    mLockedX = mX;
    mLockedY = mY;
    mReturned = 0;
  }
  if (!lock && mLocked) {
    Return();
    OnPosition(mLockedX, mLockedY);
  }
  mLocked = lock;
  mHidden = hide;
  Wear(hide ? EmptyCursor() : CursorOf(mShape));
}

void Pointer::Return() {
  mReturned = xcb_warp_pointer(mConnection, XCB_WINDOW_NONE, mWindow, 0, 0, 0, 0,
                               static_cast<int16_t>(mLockedX), static_cast<int16_t>(mLockedY))
                  .sequence;
}

// The pointer may wander a little before it is brought back, so that most events are plain movements. The
// first one that the server sends after bringing it back tells no movement of the hand.
Pointer::Way Pointer::OnMove(const xcb_motion_notify_event_t& event) {
  constexpr int kFar = 60;
  const Way way{event.event_x - mX, event.event_y - mY};
  OnPosition(event.event_x, event.event_y);
  if (mReturned != 0) {
    // Events carry the low half of the number of the last request that was done before them.
    if (static_cast<int16_t>(event.sequence - static_cast<uint16_t>(mReturned)) < 0) return way;
    mReturned = 0;
    return {};
  }
  if (std::abs(mX - mLockedX) > kFar || std::abs(mY - mLockedY) > kFar) {
    Return();
    mConnection.Flush();
  }
  return way;
}

}  // namespace iplug::igraphics::x11
