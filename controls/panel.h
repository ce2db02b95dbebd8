#pragma once

#include "controls/control.h"

namespace controls {

// A ground. Over it the wheel scrolls, and a press with Alt pans.
class PanelControl : public Control {
 public:
  PanelControl(Host& host, const IRECT& box, IColor color) : Control(host, box), mColor(color) {}

  void Paint(IGraphics& g, const IRECT& box) override { g.FillRect(mColor, box); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    if (mod.A) mHost.PanCanvas(x, y);
  }
  void OnMouseOver(float, float, const IMouseMod&) override {}  // nothing changes, so nothing is redrawn
  void OnMouseOut() override {}

 private:
  IColor mColor;
};

}  // namespace controls
