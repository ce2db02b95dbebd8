#pragma once

#include "controls/control.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

using namespace controls;

// A control that does something when it is clicked, and opens a menu at a long press or the right button.
// Leaving it ends the press.
// Frames watch the press; drawing has no part in it.
class LongPressControl : public Control {
 public:
  LongPressControl(Host& host, const IRECT& box, double seconds) : Control(host, box), mSeconds(seconds) {
    SetDblAsSingleClick(true);
  }

  void OnMouseDown(float x, float y, const IMouseMod& mod) final;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) final {
    if (!IsHit(x, y)) EndPress();
  }
  void OnMouseUp(float x, float y, const IMouseMod& mod) final;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) final { EndPress(); }

 protected:
  virtual void OnShortPress(float x, float y) = 0;  // where it was released
  virtual void FillMenu(IPopupMenu& menu) = 0;      // an empty one

  bool IsHeld() const { return mHeld; }
  double PressedAt() const { return mPressedAt; }  // by the window's clock, also after the release

 private:
  void OpenMenu();
  bool EndPress();  // true when it was still a short one

  const double mSeconds;
  IPopupMenu mMenu;
  double mPressedAt = 0;
  bool mHeld = false;
};

}  // namespace editor
