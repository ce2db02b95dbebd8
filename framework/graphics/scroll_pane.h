#pragma once

#include "framework/graphics/geometry.h"

namespace iplug::igraphics {

// Controls that scroll together. As long as they only move, their picture is moved, not drawn anew. Nothing
// of them is seen outside the area, and only a plain ground may lie below them in it.
class ScrollPane {
 public:
  void SetArea(const IRECT& area) { mNow.area = area; }
  const IRECT& Area() const { return mNow.area; }
  // What is scrolled away, in pixels. The controls have been placed accordingly.
  void ScrollTo(int x, int y) {
    mNow.x = x;
    mNow.y = y;
  }
  // They have been laid out anew: a position means something else now.
  void Renew() { ++mNow.layout; }

 private:
  friend class FrameBuilder;
  struct State {
    IRECT area;
    int x = 0, y = 0, layout = 0;
  };
  State mNow, mShown;
};

}  // namespace iplug::igraphics
