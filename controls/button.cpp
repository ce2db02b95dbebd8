#include "controls/button.h"

namespace controls {

ButtonFace CardFace(const CardStack& cards, CardId card, ButtonFace face) {
  face.canPress = cards.Has(card);
  if (cards.IsOpen(card)) face.looks = kFrameOn;
  return face;
}

void FramedButton::Follow() {
  const ButtonFace face = Face();
  if (face == mFace) return;
  mFace = face;
  if (mFace.canPress == IsDisabled()) SetDisabled(!mFace.canPress);
  SetDirty(false);
}

bool FramedButton::IsDirty() {
  Follow();
  return Control::IsDirty();
}

void FramedButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Follow();  // since the last frame
  if (!mFace.canPress) return;
  mHeld = true;
  SetDirty(false);
  Press(mod);
}

void FramedButton::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void FramedButton::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

FrameLook FramedButton::Look() const {
  FrameLook look = (mFace.canPress ? mFace.looks : kFrameDisabled)[GetMouseIsOver()];
  if (mHeld) look.fill = look::Darker(look.fill, 0.3f);
  return look;
}

void FramedButton::Paint(IGraphics& g, const IRECT& box) {
  const FrameLook look = Look();
  DrawFrame(g, box, look);
  const bool upright = mFace.icon && g.Height() > g.Width();  // no room for words
  DrawFrameContent(g, box, mFace.icon, upright ? "" : mFace.label, upright ? "" : mFace.shortLabel,
                   look.text);
}

ActionButton::ActionButton(Host& host, const IRECT& box, const char* caption, std::function<void()> press,
                           std::function<bool()> canPress)
    : ActionButton(
          host, box,
          [caption, canPress = std::move(canPress)] {
            return ButtonFace{.label = caption, .canPress = !canPress || canPress()};
          },
          [press = std::move(press)](const IMouseMod&) { press(); }) {}

}  // namespace controls
