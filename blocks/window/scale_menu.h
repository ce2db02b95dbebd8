#pragma once

#include "blocks/layout/tags.h"
#include "blocks/window/window_size.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// The choice of how large everything is drawn, for whoever offers it.
std::string ScaleText(const WindowSize& window);
void FillScaleMenu(const WindowSize& window, IPopupMenu& menu);
void ChooseScale(WindowSize& window, int item);

// How large everything is drawn, and a menu to change it.
class ScaleMenuButton final : public Control {
 public:
  static constexpr int kTag = BlockTag::kScale;
  ScaleMenuButton(Host& host, WindowSize& window, const IRECT& box) : Control(host, box), mWindow(window) {
    SetDblAsSingleClick(true);
  }

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  WindowSize& mWindow;
  IPopupMenu mMenu;
};

}  // namespace blocks
