#pragma once

#include "editor/keys/long_press.h"
#include "editor/keys/pill.h"
#include "editor/services/key_services.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

// HOLD: a click lets notes sound on after their release. A long press or the right button opens its menu,
// with chords and scales; hold stays as it was.
class HoldControl final : public Control {
 public:
  static constexpr int kTag = 9980;

  HoldControl(Host& host, KeyServices& keys, const IRECT& box);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  void OpenHoldMenu();
  bool Blinks() const;  // bright now, while a chord is recorded

  KeyServices& mKeys;
  IPopupMenu mMenu;
  LongPress mPress;
  PlayingMode mMode;  // as drawn
  bool mBright = false;
};

Row HoldPill();

}  // namespace editor
