/*
 * Small controls over the board, each made of a paint function and, for some, a press function.
 * The board shows and hides them through their box alone; the functions below draw the thumbs, the
 * drop bar, the hint and the close box.
 */
#include "pedals/board_marks.h"

#include "controls/text.h"

namespace pedals {

BoardMark::BoardMark(Host& host, PaintMark paint, Press press)
    : Control(host, {}), mPaint(std::move(paint)), mPress(std::move(press)) {
  // Marks without a press let the mouse through to what lies below, and OnMouseDown can rely on
  // mPress being set.
  SetIgnoreMouse(!mPress);
  SetDblAsSingleClick(true);
  Control::Hide(true);
}

void BoardMark::Show(const IRECT& box) {
  // Hide is called only when visibility changes, as the board shows its marks anew with each frame
  // of a glide.
  if (IsHidden() != box.Empty()) Hide(box.Empty());
  if (!box.Empty()) PlaceZoomed(box, 1);
}

void BoardMark::OnMouseDown(float x, float y, const IMouseMod&) {
  mPress(x, y);
}

void PaintThumb(IGraphics& g, const IRECT& box, bool lit) {
  g.FillRoundRect(lit ? look::kCardTextQuiet : look::kCardFrame, box, std::min(box.W(), box.H()) / 2);
}

void PaintDropBar(IGraphics& g, const IRECT& box, bool) {
  g.FillRect({255, 0, 255, 255}, box);
}

void PaintWhereFrom(IGraphics& g, const IRECT& box, bool) {
  DrawFittedText(g, {17, look::kCardTextQuiet, kMediumFont}, "Drag a pedal up here from the shelf below",
                 box);
}

void PaintCloseBox(IGraphics& g, const IRECT& box, bool lit) {
  constexpr float kRadius = 16, kArm = 7;
  const IColor line = lit ? COLOR_WHITE : IColor{255, 220, 220, 220};
  const float x = box.MidX(), y = box.MidY();
  g.FillCircle(lit ? IColor{230, 255, 95, 95} : IColor{180, 255, 80, 80}, x, y, kRadius);
  g.DrawCircle(line, x, y, kRadius, lit ? 2.5f : 1.5f);
  g.DrawLine(line, x - kArm, y - kArm, x + kArm, y + kArm, 3);
  g.DrawLine(line, x - kArm, y + kArm, x + kArm, y - kArm, 3);
}

}  // namespace pedals
