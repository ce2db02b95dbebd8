/*
 * Draws framed buttons and keeps them in step with what they stand for. IsDirty asks for the Face
 * before a frame and compares it with the last one, so a redraw is asked for only when something
 * differs. A press asks once more and acts at once, not on release.
 */
#include "controls/button.h"

namespace controls {

FrameLook LookOf(const ButtonFace& face, ButtonLight light) {
  // Each pair of looks is indexed by isLit: 0 at rest, 1 lit. A face that can't be pressed takes
  // the disabled pair instead of its own.
  FrameLook look = (face.canPress ? face.looks : kFrameDisabled)[light.isLit];
  look.fill = light.On(look.fill);
  return look;
}

void DrawButton(IGraphics& g, const IRECT& box, const ButtonFace& face, ButtonLight light) {
  const FrameLook look = LookOf(face, light);
  DrawFrame(g, box, look);
  const bool upright = face.icon && g.Height() > g.Width();  // no room for words
  DrawFrameContent(g, box, face.icon, upright ? "" : face.label, upright ? "" : face.shortLabel, look.text);
}

ButtonFace CardFace(const CardStack& cards, CardId card, ButtonFace face) {
  face.canPress = cards.Has(card);
  if (cards.IsOpen(card)) face.looks = kFrameOn;
  return face;
}

void FramedButton::Follow() {
  const ButtonFace face = Face();
  if (face == mFace) return;
  mFace = face;
  // Equal means that the two contradict each other, so SetDisabled is called only for a real
  // change.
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
  // Comes last, so the action finds the button already held.
  Press(mod);
}

void FramedButton::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void FramedButton::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void FramedButton::Paint(IGraphics& g, const IRECT& box) {
  DrawButton(g, box, mFace, Light());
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
