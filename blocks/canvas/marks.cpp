/*
 * Draws what lies over the canvas: the thumb on a strip of tabs, the slim thumb of a zoomed
 * section and the box that closes it, each brighter while lit.
 */
#include "blocks/canvas/marks.h"

namespace blocks {

void DrawTabThumb(IGraphics& g, const IRECT& box, bool lit) {
  if (box.Empty()) return;
  g.FillRoundRect(COLOR_WHITE.WithAlpha(lit ? 110 : 55), box.Inset(1), 4);
  g.DrawRoundRect(COLOR_WHITE.WithAlpha(lit ? 190 : 110), box.Inset(1), 4);
}

void CanvasMark::Light(bool lit) {
  Update(mLit, lit);
}

void CanvasMark::Paint(IGraphics& g, const IRECT& box) {
  // The slim thumb fills only 6 units near the box's right edge.
  if (mKind == kSlimThumb)
    return g.FillRoundRect(COLOR_WHITE.WithAlpha(mLit ? 220 : 120),
                           {box.R - 8, box.T + 2, box.R - 2, box.B - 2}, 3);
  g.FillRoundRect(mLit ? IColor{220, 40, 40, 44} : IColor{170, 24, 24, 28}, box);
  g.DrawRoundRect(COLOR_WHITE.WithAlpha(mLit ? 240 : 170), box, look::kCorner, 1.2f);
  // The canvas' box of 30 units leaves a cross of 12.
  const IRECT cross = box.Inset(9);
  const IColor color = mLit ? COLOR_WHITE : IColor{220, 230, 230, 235};
  g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 2, EEnds::Round);
  g.DrawLine(color, cross.R, cross.T, cross.L, cross.B, 2, EEnds::Round);
}

}  // namespace blocks
