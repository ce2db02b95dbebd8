#pragma once

#include <string>

#include "controls/control.h"
#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace controls {

// A ground. Over it the wheel scrolls, and a press with Alt pans.
class PanelControl : public Control {
 public:
  PanelControl(Host& host, const IRECT& box, IColor color) : Control(host, box), mColor(color) {}

  void Paint(IGraphics& g, const IRECT& box) override { g.FillRect(mColor, box); }
  bool IsOpaque() const override { return mColor.A == 255; }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    if (mHost.ReachesAllBlocks(mod)) mHost.PanCanvas(x, y);
  }
  bool OnTwoFingers(float dX, float dY) override {
    if (dX != 0 || dY != 0) mHost.PullCanvas(dX, dY);
    return true;
  }
  void OnMouseOver(float, float, const IMouseMod&) override {}  // nothing changes, so nothing is redrawn
  void OnMouseOut() override {}

 private:
  IColor mColor;
};

// A sunken ground, for things that belong together.
class WellControl final : public PanelControl {
 public:
  WellControl(Host& host, const IRECT& box) : PanelControl(host, box, COLOR_TRANSPARENT) {}
  void Paint(IGraphics& g, const IRECT& box) override { DrawWell(g, box); }
};

class TextControl : public Control {
 public:
  TextControl(Host& host, const IRECT& box, std::string str, const IText& text)
      : Control(host, box), mStr(std::move(str)), mText(text) {
    SetIgnoreMouse(true);
  }
  void Paint(IGraphics& g, const IRECT& box) override { DrawFittedText(g, mText, mStr, box); }

 private:
  std::string mStr;
  IText mText;
};

}  // namespace controls
