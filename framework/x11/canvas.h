#pragma once

#include <span>

#include "framework/graphics/pixels.h"
#include "framework/x11/connection.h"

namespace iplug::igraphics::x11 {

// Brings a picture into a window: through memory shared with the server where that works, else over the line.
class Canvas {
 public:
  Canvas(Connection& connection, xcb_window_t window);
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  void Show(const Surface& picture, std::span<const PixelRect> parts);

 private:
  bool Share(const Surface& picture);  // false: nothing can be shared
  void StopSharing();
  void Send(const Surface& picture, const PixelRect& part);

  Connection& mConnection;
  const xcb_window_t mWindow;
  const xcb_gcontext_t mPen;
  uint32_t* mShared = nullptr;
  int mWidth = 0, mHeight = 0;
  uint32_t mSegment = 0;
  bool mCanShare = true;
  // Answered when the server has read the last picture.
  xcb_get_input_focus_cookie_t mRead{};
};

}  // namespace iplug::igraphics::x11
