/*
 * Makes a small button act on release. A press only marks it as held, and letting go calls Press
 * if the point is still on it; a cancelled touch just ends the hold.
 */
#include "controls/badge.h"

#include "controls/text.h"

namespace controls {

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
  // The hold ends before Press runs. The copy tells whether this release had a press here.
  Hold(false);
  if (held && IsHit(x, y)) Press(mod);
}

void BadgeButton::OnTouchCancelled(float, float, const IMouseMod&) {
  Hold(false);
}

void BadgeButton::PaintBadge(IGraphics& g, const IRECT& box, FrameLook look, std::string_view caption) const {
  if (GetMouseIsOver()) look.fill = look::Lighter(look.fill, 0.15f);
  DrawFrame(g, box.Inset(mHeld ? 1 : 0), look);
  if (!caption.empty()) DrawFittedText(g, {12, look.text, kBoldFont}, caption, box.Inset(1, 0));
}

}  // namespace controls
