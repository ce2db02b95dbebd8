#pragma once

#include "controls/control.h"

namespace blocks {

using namespace controls;

// On a strip of tabs, below their names.
void DrawTabThumb(IGraphics& g, const IRECT& box, bool lit);

// The thumb of a zoomed section, or the box that ends the zoom. The canvas places them and takes their
// presses.
class CanvasMark final : public Control {
 public:
  enum Kind { kSlimThumb, kCloseBox };
  CanvasMark(Host& host, Kind kind) : Control(host, {}), mKind(kind) {
    SetIgnoreMouse(true);
    Hide(true);
  }
  void Light(bool lit);
  void Paint(IGraphics& g, const IRECT& box) override;

 private:
  Kind mKind;
  bool mLit = false;
};

}  // namespace blocks
