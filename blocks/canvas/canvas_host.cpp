/*
 * Passes calls on to the canvas if there is one; otherwise they do nothing, or return false or an
 * empty rectangle.
 */
#include "blocks/canvas/canvas_host.h"

#include "blocks/canvas/scroll_control.h"

namespace blocks {

bool CanvasHost::IsOpenGround(float x, float y) const {
  return mCanvas && mCanvas->IsOpenGround(x, y);
}

void CanvasHost::TurnWheel(float x, float y, const IMouseMod& mod, float d) {
  if (mCanvas) mCanvas->OnMouseWheel(x, y, mod, d);
}

void CanvasHost::PanCanvas(float x, float y) {
  if (!mCanvas) return;
  // Makes up a left press with Alt, then hands over the mouse so that the canvas gets the rest.
  mCanvas->OnMouseDown(x, y, {.L = true, .A = true});
  mCanvas->Graphics()->PassMouseTo(*mCanvas);
}

void CanvasHost::PullCanvas(float dX, float dY) {
  // Pulling by 10 scrolls by -10.
  if (mCanvas) mCanvas->ScrollBy(-dX, -dY);
}

void CanvasHost::CarryOverCanvas(float x, float y) {
  if (mCanvas) mCanvas->Carry(x, y);
}
void CanvasHost::EndCarry() {
  if (mCanvas) mCanvas->EndCarry();
}

IRECT CanvasHost::EdgeTowards(const controls::Control& control) const {
  return mCanvas ? mCanvas->EdgeTowards(control) : IRECT{};
}

void CanvasHost::ShowBlock(int block) {
  if (mCanvas) mCanvas->NavigateAndFocusOsc(block);
}

}  // namespace blocks
