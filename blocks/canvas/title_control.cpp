#include "blocks/canvas/title_control.h"

#include "controls/text.h"

namespace blocks {

void SectionTitle::Paint(IGraphics& g, const IRECT& box) {
  const IText text{16, COLOR_WHITE, kBoldFont, EAlign::Near};
  DrawRaisedText(g, text, mText, box);
  if (GetMouseIsOver()) g.DrawRoundRect(COLOR_WHITE.WithAlpha(150), box.Grown(2), 3);
}

void SectionTitle::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (mHost.ReachesAllBlocks(mod)) return mHost.PanCanvas(x, y);
  mHost.ToggleZoom(mGroup);
}

}  // namespace blocks
