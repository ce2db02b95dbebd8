#pragma once

#include "controls/control.h"
#include "editor/services/window_services.h"

namespace editor {

using namespace controls;

// How large everything is drawn, and a menu to change it.
class ScaleMenuButton final : public Control {
 public:
  static constexpr int kTag = 9998;
  ScaleMenuButton(Host& host, WindowServices& window, const IRECT& box)
      : Control(host, box), mWindow(window) {
    SetDblAsSingleClick(true);
  }

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  int Percent() const;

  WindowServices& mWindow;
  IPopupMenu mMenu;
};

}  // namespace editor
