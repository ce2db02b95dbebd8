#pragma once

#include "controls/control.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

using namespace controls;

// Lies over a block's display. A click offers all waves; what the pointer rests on there can be heard and
// seen.
class WaveformMenu final : public Control {
 public:
  WaveformMenu(Host& host, const IRECT& box, int param);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  bool IsWaveformMenu() const override { return true; }

 private:
  IPopupMenu mMenu;
};

}  // namespace editor
