#pragma once

#include "controls/control.h"

namespace blocks {

using namespace controls;

// A thumb of the canvas, or the box that ends the zoom. The canvas places them and takes their presses.
class CanvasMark final : public Control {
 public:
  enum Kind { kThumb, kSlimThumb, kCloseBox };  // a slim one lies on what it scrolls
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
