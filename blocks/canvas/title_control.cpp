/*
 * Paints a section's name and turns a press on it into a zoom, at once or, when the press may
 * become a pull, on release without a drag.
 */
#include "blocks/canvas/title_control.h"

#include <utility>

#include "controls/text.h"

namespace blocks {

void SectionTitle::Paint(IGraphics& g, const IRECT& box) {
  const IText text{16, COLOR_WHITE, kBoldFont, EAlign::Near};
  DrawRaisedText(g, text, mText, box);
  if (GetMouseIsOver()) g.DrawRoundRect(COLOR_WHITE.WithAlpha(150), box.Grown(2), 3);
}

void SectionTitle::OnMouseDown(float, float, const IMouseMod& mod) {
  mMayPull = mHost.ReachesAllBlocks(mod);
  if (!mMayPull) mHost.ToggleZoom(mGroup);
}

void SectionTitle::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod&) {
  // Only the first drag hands over, from where the press was.
  if (std::exchange(mMayPull, false)) mHost.PanCanvas(x - dX, y - dY);
}

void SectionTitle::OnMouseUp(float, float, const IMouseMod&) {
  if (std::exchange(mMayPull, false)) mHost.ToggleZoom(mGroup);
}

}  // namespace blocks
