#pragma once

#include "controls/control.h"
#include "editor/services/key_services.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

using namespace controls;

// Says which scale is set, and opens the menu of scales.
class ScaleButton final : public Control {
 public:
  ScaleButton(Host& host, KeyServices& keys) : Control(host, {}), mKeys(keys) { SetDblAsSingleClick(true); }

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  KeyServices& mKeys;
  PlayingMode mMode;  // as drawn
  IPopupMenu mMenu;
};

// Records a chord when there is none, and ends the recording; otherwise, and with the right button always, it
// opens the menu of chords.
class ChordButton final : public Control {
 public:
  ChordButton(Host& host, KeyServices& keys) : Control(host, {}), mKeys(keys) { SetDblAsSingleClick(true); }

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  KeyServices& mKeys;
  PlayingMode mMode;  // as drawn
  bool mBright = false;
  IPopupMenu mMenu;
};

}  // namespace editor
