#include "controls/badge.h"

#include "controls/text.h"
#include "framework/graphics/faces.h"

namespace controls {

void DrawBadge(Painter& g, const IRECT& box, const BadgeLook& badge, std::string_view caption) {
  const IRECT face = box.Inset(badge.pressed ? 1 : 0.5f);
  DrawFace(g, face, badge.face, {.hovered = badge.hovered, .pressed = badge.pressed, .radius = 3});
  g.DrawRoundRect(badge.frame, face, 3, 1.2f);
  if (!caption.empty()) DrawFittedText(g, {12, badge.text, kBoldFont}, caption, face.Inset(2.5f, 0));
}

BadgeButton::BadgeButton(Host& host, const IRECT& box, int param) : Control(host, box, param) {
  SetDblAsSingleClick(true);
}

void BadgeButton::Hold(bool held) {
  mHeld = held;
  SetDirty(false);
}

void BadgeButton::OnMouseDown(float, float, const IMouseMod&) {
  Hold(true);
}

void BadgeButton::OnMouseUp(float x, float y, const IMouseMod& mod) {
  const bool held = mHeld;
  Hold(false);
  if (held && IsHit(x, y)) Press(mod);
}

void BadgeButton::OnTouchCancelled(float, float, const IMouseMod&) {
  Hold(false);
}

}  // namespace controls
