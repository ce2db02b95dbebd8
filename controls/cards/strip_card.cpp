/*
 * Gives a band its close box, its background and a grid of cells for derived cards. Pressing,
 * hovering and painting all take the close box from CloseBox, so they agree on where it is.
 * mOnClose holds whether the pointer is on it, and Update asks for a redraw only when that
 * changes.
 */
#include "controls/cards/strip_card.h"

namespace controls {

IRECT StripCard::CloseBox() const {
  const IRECT box = Box();
  return {box.R - 2 - kCloseWidth, box.T + 2, box.R - 2, box.T + 2 + kCloseHeight};
}

IRECT StripCard::Cell(int index, int columns, int rows) const {
  const IRECT all = Box().Inset(3);
  const float width = all.W() / static_cast<float>(columns), height = all.H() / static_cast<float>(rows);
  // With 4 columns and 2 rows, index 6 is column 2 of row 1. An index beyond the grid stays in the
  // last row, where it shares a cell with an earlier one.
  const int row = std::min(index / columns, rows - 1);
  return IRECT::Sized(all.L + static_cast<float>(index % columns) * width,
                      all.T + static_cast<float>(row) * height, width, height);
}

void StripCard::OnMouseDown(float x, float y, const IMouseMod&) {
  if (CloseBox().Contains(x, y)) Close();
}

void StripCard::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Card::OnMouseOver(x, y, mod);
  Update(mOnClose, CloseBox().Contains(x, y));
}

void StripCard::OnMouseOut() {
  Update(mOnClose, false);
  Card::OnMouseOut();
}

void StripCard::PaintContent(IGraphics& g, const IRECT& box) {
  g.FillRect({255, 24, 28, 42}, box);
  g.FillRect(look::kFrame, box.FromTop(1));
  g.FillRect(look::kFrame, box.FromBottom(1));
  const IRECT close = CloseBox();
  if (mOnClose) g.FillRoundRect({255, 55, 65, 85}, close, 3);
  const IRECT cross = IRECT::Around(close.MidX(), close.MidY(), 10, 10);
  const IColor color = mOnClose ? COLOR_WHITE : IColor{180, 160, 175, 195};
  g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 1.5f);
  g.DrawLine(color, cross.L, cross.B, cross.R, cross.T, 1.5f);
}

}  // namespace controls
