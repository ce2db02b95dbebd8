#include "controls/button.h"

namespace controls {

ActionButton::ActionButton(Host& host, const IRECT& box, std::function<ButtonFace()> face, Press press)
    : Control(host, box), mAsk(std::move(face)), mPress(std::move(press)) {
  SetDblAsSingleClick(true);
}

ActionButton::ActionButton(Host& host, const IRECT& box, const char* caption, std::function<void()> press,
                           std::function<bool()> canPress)
    : ActionButton(
          host, box,
          [caption, canPress = std::move(canPress)] {
            return ButtonFace{.label = caption, .canPress = !canPress || canPress()};
          },
          [press = std::move(press)](const IMouseMod&) { press(); }) {}

void ActionButton::Follow() {
  const ButtonFace face = mAsk();
  if (face == mFace) return;
  mFace = face;
  if (mFace.canPress == IsDisabled()) SetDisabled(!mFace.canPress);
  SetDirty(false);
}

bool ActionButton::IsDirty() {
  Follow();
  return Control::IsDirty();
}

void ActionButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Follow();  // since the last frame
  if (!mFace.canPress) return;
  mHeld = true;
  SetDirty(false);
  mPress(mod);
}

void ActionButton::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void ActionButton::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void ActionButton::Paint(IGraphics& g, const IRECT& box) {
  FrameLook look = (mFace.canPress ? mFace.looks : kFrameDisabled)[GetMouseIsOver()];
  if (mHeld) look.fill = look::Darker(look.fill, 0.3f);
  DrawFrame(g, box, look);
  const bool upright = g.Height() > g.Width();  // no room for words
  DrawFrameContent(g, box, mFace.icon, mFace.icon && upright ? "" : mFace.label,
                   mFace.icon && upright ? "" : mFace.shortLabel, look.text);
}

}  // namespace controls
