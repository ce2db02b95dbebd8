#include "framework/graphics/menus/menu_panel.h"

namespace iplug::igraphics {

void MenuPanel::Place(const MenuLayout& layout, const Measure& measure, const IRECT& anchor, bool first) {
  const int n = menu->NItems();
  mMeasure = measure;
  mOffset = 0;
  mFixed = 0;
  while (mFixed < n && (menu->GetItem(mFixed)->GetIsTitle() || menu->GetItem(mFixed)->GetIsSeparator()))
    ++mFixed;
  if (mFixed == n) mFixed = 0;

  const bool fixedPlace = first && !layout.panel.Empty();
  const bool fills = first && !fixedPlace && layout.fillArea;
  const IRECT room = fixedPlace ? layout.panel : layout.area;
  const float inside = std::max(room.H() - 2 * measure.padding, measure.rowHeight);
  int fits = std::max(1, static_cast<int>(inside / measure.rowHeight));
  if (first && layout.itemsPerColumn > 0) fits = std::min(fits, layout.itemsPerColumn);

  int separators = 0;
  for (int i = 0; i < n; ++i) separators += menu->GetItem(i)->GetIsSeparator();
  const float oneColumn = static_cast<float>(n - separators) * measure.rowHeight +
                          static_cast<float>(separators) * measure.separatorHeight;
  const bool inOne = oneColumn <= inside + 0.5f && !(first && layout.itemsPerColumn > 0 && n > fits);
  const int columns =
      inOne ? 1 : std::clamp((n + fits - 1) / fits, 1, first ? std::max(1, layout.maxColumns) : 1);
  mRows = inOne ? n : std::min(fits, (n + columns - 1) / columns);
  if (fills && !inOne) mRows = fits;
  mSlots = inOne ? n : mRows * columns;
  if (!inOne) mMeasure.separatorHeight = measure.rowHeight;  // so that every row scrolls alike

  mCellWidth = std::min(measure.cellWidth, (room.W() - 2 * measure.padding) / static_cast<float>(columns));
  if (fixedPlace || fills) {
    mCellWidth = (room.W() - 2 * measure.padding) /
                 static_cast<float>(fills ? std::max(1, layout.maxColumns) : columns);
  }
  const float w = mCellWidth * static_cast<float>(columns) + 2 * measure.padding;
  const float h = (inOne ? oneColumn : static_cast<float>(mRows) * measure.rowHeight) + 2 * measure.padding;

  const IRECT& area = layout.area;
  if (fixedPlace || fills) {
    rect = room;
  } else if (first) {
    float x = layout.openBelow ? anchor.MidX() - w / 2 : anchor.L;
    float y = layout.openBelow ? anchor.B + 2 : anchor.T;
    if (layout.openBelow && y + h > area.B) {
      const bool fitsAbove = anchor.T - 2 - h >= area.T;
      if (fitsAbove) y = anchor.T - 2 - h;
      if (!fitsAbove && layout.sparesAnchor) x = anchor.R + 2 + w <= area.R ? anchor.R + 2 : anchor.L - 2 - w;
    }
    rect = IRECT::Sized(x, y, w, h);
  } else {
    const float gap = measure.padding;
    float x = anchor.R + gap;
    if (x + w > area.R && anchor.L - gap - w >= area.L) x = anchor.L - gap - w;
    rect = IRECT::Sized(x, anchor.T - measure.padding, w, h);
  }
  const float dx = std::max(area.L - rect.L, std::min(0.f, area.R - rect.R));
  const float dy = std::max(area.T - rect.T, std::min(0.f, area.B - rect.B));
  rect = rect.Moved(dx, dy);
  LayOut();
}

void MenuPanel::LayOut() {
  cells.clear();
  const int n = menu->NItems(), shown = std::min(n, mSlots);
  float x = rect.L + mMeasure.padding, y = rect.T + mMeasure.padding;
  for (int slot = 0; slot < shown; ++slot) {
    if (slot > 0 && slot % mRows == 0) {
      x += mCellWidth;
      y = rect.T + mMeasure.padding;
    }
    Cell cell;
    cell.item = slot < mFixed ? slot : slot + mOffset;
    const bool separator = menu->GetItem(cell.item)->GetIsSeparator();
    const float h = separator ? mMeasure.separatorHeight : mMeasure.rowHeight;
    cell.rect = IRECT::Sized(x, y, mCellWidth, h);
    y += h;
    if (mOffset > 0 && slot == mFixed) cell.arrow = EArrow::Up;
    if (mOffset < MaxOffset() && slot == shown - 1) cell.arrow = EArrow::Down;
    if (cell.arrow != EArrow::None) cell.item = -1;
    cells.push_back(cell);
  }
}

void MenuPanel::Scroll(int rows) {
  const int offset = std::clamp(mOffset + rows, 0, MaxOffset());
  if (offset == mOffset) return;
  mOffset = offset;
  LayOut();
}

int MenuPanel::CellAt(float x, float y) const {
  for (size_t i = 0; i < cells.size(); ++i) {
    if (cells[i].rect.Contains(x, y)) return static_cast<int>(i);
  }
  return -1;
}

}  // namespace iplug::igraphics
