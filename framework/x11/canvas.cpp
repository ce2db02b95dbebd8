/*
 * Copies parts of a picture into an X window. Show asks Share for a memory segment of the
 * picture's size; with one, rows are copied there and the server draws from it, without one, Send
 * puts the pixels into the requests themselves. The segment is reused from picture to picture, so
 * Show first waits for the reply that the previous one asked for. The connection is kept by
 * reference and must outlive the canvas.
 */
#include "framework/x11/canvas.h"

#include <sys/ipc.h>
#include <sys/shm.h>
#include <xcb/shm.h>

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

namespace iplug::igraphics::x11 {

Canvas::Canvas(Connection& connection, xcb_window_t window)
    : mConnection(connection), mWindow(window), mPen(xcb_generate_id(connection)) {
  xcb_create_gc(connection, mPen, window, 0, nullptr);
  const xcb_query_extension_reply_t* shm = xcb_get_extension_data(connection, &xcb_shm_id);
  mCanShare = shm && shm->present;
}

Canvas::~Canvas() {
  StopSharing();
  xcb_free_gc(mConnection, mPen);
}

void Canvas::StopSharing() {
  if (!mShared) return;
  // A reply still due is given up, not awaited: the server handles requests in order, so it reads
  // the last picture before it detaches.
  if (mRead.sequence) xcb_discard_reply(mConnection, std::exchange(mRead.sequence, 0));
  xcb_shm_detach(mConnection, mSegment);
  shmdt(std::exchange(mShared, nullptr));
}

bool Canvas::Share(const Surface& picture) {
  if (mShared && mWidth == picture.Width() && mHeight == picture.Height()) return true;
  StopSharing();
  if (!mCanShare) return false;
  // Stays false if a step below fails, so later calls go straight to Send without trying again.
  mCanShare = false;
  mWidth = picture.Width();
  mHeight = picture.Height();
  const int id = shmget(IPC_PRIVATE, size_t{4} * mWidth * mHeight, IPC_CREAT | 0600);
  if (id < 0) return false;
  void* memory = shmat(id, nullptr, 0);
  if (memory != reinterpret_cast<void*>(-1)) {
    mSegment = xcb_generate_id(mConnection);
    const auto cookie = xcb_shm_attach_checked(mConnection, mSegment, static_cast<uint32_t>(id), 1);
    const Reply<xcb_generic_error_t> refused(xcb_request_check(mConnection, cookie));
    mCanShare = !refused && mConnection.IsAlive();
    if (mCanShare) {
      mShared = static_cast<uint32_t*>(memory);
    } else {
      shmdt(memory);  // a server on another machine
    }
  }
  // An attach has been answered by now, so the server no longer needs the id.
  shmctl(id, IPC_RMID, nullptr);  // it goes when both have let go, however this ends
  return mCanShare;
}

void Canvas::Show(const Surface& picture, std::span<const PixelRect> parts) {
  if (!picture) return;
  const bool shares = Share(picture);
  // Without this wait the copying below could overwrite pixels the server is still reading, and
  // mix two pictures.
  if (shares && mRead.sequence) {
    Reply<xcb_get_input_focus_reply_t>(
        xcb_get_input_focus_reply(mConnection, std::exchange(mRead, {}), nullptr));
  }
  for (const PixelRect& wanted : parts) {
    const PixelRect part = wanted.Intersection(picture.Bounds());
    if (part.Empty()) continue;
    if (!shares) {
      Send(picture, part);
      continue;
    }
    for (int y = part.t; y < part.b; ++y) {
      std::memcpy(mShared + static_cast<ptrdiff_t>(y) * mWidth + part.l, picture.Row(y) + part.l,
                  size_t{4} * part.W());
    }
    xcb_shm_put_image(mConnection, mWindow, mPen, static_cast<uint16_t>(mWidth),
                      static_cast<uint16_t>(mHeight), static_cast<uint16_t>(part.l),
                      static_cast<uint16_t>(part.t), static_cast<uint16_t>(part.W()),
                      static_cast<uint16_t>(part.H()), static_cast<int16_t>(part.l),
                      static_cast<int16_t>(part.t), 24, XCB_IMAGE_FORMAT_Z_PIXMAP, 0, mSegment, 0);
  }
  // Requests are handled in order, so this reply, whose content is unused, can't come before the
  // parts above were read.
  if (shares) mRead = xcb_get_input_focus(mConnection);
  mConnection.Flush();
}

// In strips that fit into a request.
void Canvas::Send(const Surface& picture, const PixelRect& part) {
  // In bytes: a part 1000 pixels wide takes 4000 a row, so 50 rows go at once; one wider than
  // 50,000 still sends a single row.
  constexpr int kRequest = 200'000;
  const int rows = std::max(1, kRequest / (4 * part.W()));
  std::vector<uint32_t> pixels;
  for (int top = part.t; top < part.b; top += rows) {
    const int bottom = std::min(top + rows, part.b);
    pixels.clear();
    for (int y = top; y < bottom; ++y)
      pixels.insert(pixels.end(), picture.Row(y) + part.l, picture.Row(y) + part.r);
    xcb_put_image(mConnection, XCB_IMAGE_FORMAT_Z_PIXMAP, mWindow, mPen, static_cast<uint16_t>(part.W()),
                  static_cast<uint16_t>(bottom - top), static_cast<int16_t>(part.l),
                  static_cast<int16_t>(top), 0, 24, static_cast<uint32_t>(4 * pixels.size()),
                  reinterpret_cast<const uint8_t*>(pixels.data()));
  }
}

}  // namespace iplug::igraphics::x11
