/*
 * Sets the window's cursor and holds the pointer during a locked drag. Cursors are made on first
 * use and kept. While locked, OnMove feeds positions to mHeld, which returns the way moved and may
 * ask for the pointer to be put elsewhere; unlocking returns it to where the lock began.
 */
#include "framework/x11/pointer.h"

#include "framework/x11/surroundings.h"

namespace iplug::igraphics::x11 {

// The arrow is the host's own. The others are the server's: pictures of a font that every server has.
xcb_cursor_t Pointer::CursorOf(ECursor shape) {
  if (shape == ECursor::Arrow) return XCB_CURSOR_NONE;
  // A new entry starts as none, and the reference stores the cursor made below.
  xcb_cursor_t& cursor = mCursors[shape];
  if (cursor != XCB_CURSOR_NONE) return cursor;
  const uint16_t glyph = shape == ECursor::Hand ? 60 : shape == ECursor::SizeWE ? 108 : 14;
  const xcb_font_t font = xcb_generate_id(mConnection);
  xcb_open_font(mConnection, font, 6, "cursor");
  cursor = xcb_generate_id(mConnection);
  // In this font each picture is followed by its mask, hence glyph + 1. The shape is black, its
  // outline white.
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
  // A new pixmap has undefined contents. Cleared and used as the mask, it lets no pixel show.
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
  // While hidden, the shape is only remembered; Hide puts it on later.
  if (!mHidden) Wear(CursorOf(shape));
}

void Pointer::Hide(bool hide, bool lock) {
  if (lock && !mLocked) {
    // Whoever holds a button gets its way over the whole monitor.
    const PixelRect window = PlaceOf(mConnection, mWindow);
    mLockedAt = mAt;
    // Spots are relative to the window, so the monitor is too: for a window at 300, 200, a monitor
    // at 0, 0 begins at -300, -200.
    mHeld.Begin(mAt, MonitorOf(mConnection, window).Moved(-window.l, -window.t));
  } else if (!lock && mLocked) {
    Put(mLockedAt);
    // Set by hand, as no event has reported the jump yet.
    mAt = mLockedAt;
  }
  mLocked = lock;
  mHidden = hide;
  Wear(hide ? EmptyCursor() : CursorOf(mShape));
}

void Pointer::Put(HeldPointer::Spot to) {
  xcb_warp_pointer(mConnection, XCB_WINDOW_NONE, mWindow, 0, 0, 0, 0, static_cast<int16_t>(to.x),
                   static_cast<int16_t>(to.y));
}

HeldPointer::Spot Pointer::OnMove(int x, int y) {
  OnPosition(x, y);
  const HeldPointer::Spot way = mHeld.Move(mAt);
  if (const auto middle = mHeld.WhereToPut()) {
    // The jump comes back as a motion event too, so mHeld is told of it.
    mHeld.OnPut(*middle);
    Put(*middle);
    mConnection.Flush();
  }
  return way;
}

}  // namespace iplug::igraphics::x11
