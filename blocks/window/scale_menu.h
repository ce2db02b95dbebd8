#pragma once

#include "blocks/window/window_size.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// How large everything is drawn, and a menu to change it.
class ScaleMenuButton final : public Control {
 public:
  static constexpr int kTag = 9998;
  ScaleMenuButton(Host& host, WindowSize& window, const IRECT& box) : Control(host, box), mWindow(window) {
    SetDblAsSingleClick(true);
  }

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  int Percent() const;
  std::vector<float> Scales() const;

  WindowSize& mWindow;
  IPopupMenu mMenu;
};

}  // namespace blocks
