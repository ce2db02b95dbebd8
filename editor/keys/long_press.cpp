#include "editor/keys/long_press.h"

#include <utility>

namespace editor {

void LongPressControl::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mod.R) return OpenMenu();
  mPressedAt = Graphics()->Now();
  mHeld = true;
  SetAnimation([this](IControl*) {
    if (Graphics()->Now() - mPressedAt < mSeconds) return;
    EndPress();
    OpenMenu();
    // The rest of the press goes to the menu: the finger can slide to an item and let go.
    Graphics()->ReleaseMouseCapture();
  });
}

void LongPressControl::OnMouseUp(float x, float y, const IMouseMod&) {
  if (EndPress()) OnShortPress(x, y);
}

bool LongPressControl::EndPress() {
  if (mHeld) OnEndAnimation();
  return std::exchange(mHeld, false);
}

void LongPressControl::OpenMenu() {
  mMenu.Clear();
  FillMenu(mMenu);
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

}  // namespace editor
