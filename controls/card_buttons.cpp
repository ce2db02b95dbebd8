/*
 * Runs buttons that a card paints itself. The list is asked for anew at each use, and between
 * calls only the indices of the pointed and the held button are kept, so a changed order would
 * light the wrong one. Follow updates these indices, Press sets them, and Paint turns them into
 * light.
 */
#include "controls/card_buttons.h"

namespace controls {
namespace {

bool IsAt(const CardButton& button, float x, float y) {
  // The reach widens the box for the hand, but the page still bounds it: what has scrolled out
  // can't be hit.
  return !button.box.Empty() && button.box.Grown(button.reach).Contains(x, y) &&
         (button.page.Empty() || button.page.Contains(x, y));
}

int Find(const std::vector<CardButton>& buttons, float x, float y) {  // -1: none
  for (size_t i = 0; i < buttons.size(); ++i) {
    // Where reaches overlap, the first in the list wins.
    if (IsAt(buttons[i], x, y)) return static_cast<int>(i);
  }
  return -1;
}

void PaintButton(IGraphics& g, const CardButton& button, ButtonLight light) {
  if (button.paint) return button.paint(g, button.box, light);
  if (!button.sign) return DrawButton(g, button.box, button.face, light);
  const FrameLook look = LookOf(button.face, light);
  DrawFrame(g, button.box, look);
  button.sign(g, button.box, look.text);
}

}  // namespace

int CardButtons::PointedAt() const {
  if (!mCard.GetMouseIsOver()) return -1;
  float x, y;
  mCard.Graphics()->GetMouseLocation(x, y);
  // From window units to those of Paint: at a zoom of 2, a mouse at 300 is at 150 here.
  return Find(mList(), x / mCard.Zoom(), y / mCard.Zoom());
}

void CardButtons::Follow() {
  const IGraphics& graphics = *mCard.Graphics();
  // The rest of a press may have gone to a menu, or to somebody else.
  const int held = graphics.GetCapturedControl(mTouch) == &mCard ? mHeld : -1;
  // While a control is captured, no button but the held one can light up, wherever the pointer
  // goes.
  const int pointed = graphics.ControlIsCaptured() ? held : PointedAt();
  if (held == mHeld && pointed == mPointed) return;
  mHeld = held;
  mPointed = pointed;
  mCard.SetDirty(false);
}

bool CardButtons::Press(float x, float y, const IMouseMod& mod) {
  const std::vector<CardButton> buttons = mList();
  mHeld = Find(buttons, x, y);
  if (mHeld < 0 || !buttons[mHeld].face.canPress) {
    mHeld = -1;
    return false;
  }
  mTouch = mod.touch;
  mPointed = mHeld;
  mCard.SetDirty(false);
  // Runs from the local copy, so the function stays alive even if it changes what the card lists.
  buttons[mHeld].press();
  return true;
}

std::string_view CardButtons::HintAt(float x, float y) const {
  const std::vector<CardButton> buttons = mList();
  const int at = Find(buttons, x, y);
  return at < 0 ? "" : buttons[at].hint;
}

void CardButtons::Paint(IGraphics& g) const {
  const std::vector<CardButton> buttons = mList();
  for (int i = 0; i < static_cast<int>(buttons.size()); ++i) {
    const CardButton& button = buttons[i];
    const bool isCut = !button.page.Empty();
    if (button.box.Empty() || (isCut && !button.box.Intersects(button.page))) continue;
    if (isCut) g.PathClipRegion(button.page);
    PaintButton(g, button, {i == mPointed && button.face.canPress, i == mHeld});
    if (isCut) g.PathClipRegion();
  }
}

}  // namespace controls
