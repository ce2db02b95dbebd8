/*
 * Decides where one open menu lies, how its items split into rows and columns, and which rectangle
 * each item in sight gets. Place does the sizing when the panel opens and tells `scroll` how long
 * the scrolled column is. LayOut turns that geometry and the scroll position into `cells`, so it
 * has to run again whenever the position changes. CellAt and CellOf only read `cells`; the
 * pointers they return go stale with the next LayOut.
 */
#include "framework/graphics/menus/menu_panel.h"

#include <cmath>

namespace iplug::igraphics {
namespace {

constexpr float kThumbRoom = 12;  // at the right edge of what scrolls

}  // namespace

void MenuPanel::Place(const MenuLayout& layout, const Measure& measure, const IRECT& anchor, bool first) {
  const int n = menu->NItems();
  mMeasure = measure;
  mFixed = 0;
  while (mFixed < n && (menu->GetItem(mFixed)->GetIsTitle() || menu->GetItem(mFixed)->GetIsSeparator()))
    ++mFixed;
  // In a menu of nothing but titles and separators, holding them all still would leave nothing to
  // scroll, so none is fixed.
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
  // The half unit forgives rounding. With more items than itemsPerColumn allows, the menu is split
  // even if one column had room for it.
  const bool inOne = oneColumn <= inside + 0.5f && !(first && layout.itemsPerColumn > 0 && n > fits);
  // Rounds up: 25 items with room for 10 take (25 + 9) / 10 = 3 columns, and the next line evens
  // them out to 27 / 3 = 9 rows. If maxColumns is 2, both columns get 10 rows and 5 items have to
  // scroll.
  mColumns = inOne ? 1 : std::clamp((n + fits - 1) / fits, 1, first ? std::max(1, layout.maxColumns) : 1);
  mRows = inOne ? n : std::min(fits, (n + mColumns - 1) / mColumns);
  if (fills && !inOne) mRows = fits;
  if (!inOne) mMeasure.separatorHeight = measure.rowHeight;  // so that every row scrolls alike
  const bool scrolls = !inOne && n > mRows * mColumns;

  const float columns = static_cast<float>(mColumns);
  const float sides = 2 * measure.padding + (scrolls ? kThumbRoom : 0);
  mCellWidth = std::min(measure.cellWidth, (room.W() - sides) / columns);
  if (first && layout.asWideAsAnchor) mCellWidth = std::max(mCellWidth, (anchor.W() - sides) / columns);
  if (fixedPlace || fills) {
    // A filled area is divided by the columns allowed, not by those in use, so a short menu keeps
    // the cell width of a long one.
    mCellWidth = (room.W() - sides) / (fills ? static_cast<float>(std::max(1, layout.maxColumns)) : columns);
  }
  const float w = mCellWidth * columns + sides;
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
    // The left side is taken only if the whole panel fits there; otherwise the shift below pulls
    // it back into the area.
    if (x + w > area.R && anchor.L - gap - w >= area.L) x = anchor.L - gap - w;
    rect = IRECT::Sized(x, anchor.T - measure.padding, w, h);
  }
  // If the panel is larger than the area, its left and top edges win. In an area from 0 to 100, a
  // panel from 80 to 120 moves by max(-80, min(0, -20)) = -20, while one from 0 to 150 stays.
  const float dx = std::max(area.L - rect.L, std::min(0.f, area.R - rect.R));
  const float dy = std::max(area.T - rect.T, std::min(0.f, area.B - rect.B));
  rect = rect.Moved(dx, dy);
  // Fill replaces the rectangle, rows and columns found so far, so it has to come before the
  // lengths for scrolling are taken from them.
  if (!first && layout.browses) {
    const IRECT rest{anchor.R + measure.padding, area.T, area.R, area.B};
    if (rest.W() >= measure.cellWidth) Fill(rest, static_cast<int>(rest.W() / measure.cellWidth));
  }

  const float all = static_cast<float>(n - mFixed) * mMeasure.rowHeight;
  const float shown = static_cast<float>(mRows * mColumns - mFixed) * mMeasure.rowHeight;
  const bool moves = n > mRows * mColumns;
  // Scrolls() rests on this: a view and a content of the same length, 1, leave no way to go. The
  // fixed rows are missing from both lengths, since they take room in the first column but don't
  // move.
  scroll.SetArea(IRECT::Sized(rect.L, Top(), rect.W(), moves ? shown : 1), rect.W(), moves ? all : 1,
                 mMeasure.scale);
  scroll.SetTrack(ScrollView::kY, rect.FromRight(kThumbRoom).Inset(2, measure.padding));
  scroll.SetTrack(ScrollView::kX, {});
  LayOut();
}

void MenuPanel::Fill(const IRECT& room, int columns) {
  rect = room;
  mMeasure.separatorHeight = mMeasure.rowHeight;
  mRows = std::max(1, static_cast<int>((room.H() - 2 * mMeasure.padding) / mMeasure.rowHeight));
  mColumns = std::max(1, columns);
  const bool scrolls = menu->NItems() > mRows * mColumns;
  const float sides = 2 * mMeasure.padding + (scrolls ? kThumbRoom : 0);
  mCellWidth = (room.W() - sides) / static_cast<float>(mColumns);
}

void MenuPanel::LayOut() {
  cells.clear();
  const int n = menu->NItems();
  const float left = rect.L + mMeasure.padding, row = mMeasure.rowHeight;
  // All items have a place, column after column. A single column has at least n rows here, so it
  // never wraps, and its separators may be lower than a row.
  if (!Scrolls()) {
    float x = left, y = Top();
    for (int item = 0; item < n; ++item) {
      if (item > 0 && item % mRows == 0) {
        x += mCellWidth;
        y = Top();
      }
      const float h = menu->GetItem(item)->GetIsSeparator() ? mMeasure.separatorHeight : row;
      cells.push_back({IRECT::Sized(x, y, mCellWidth, h), item});
      y += h;
    }
    return;
  }

  const auto place = [&](int column, float y) {
    return IRECT::Sized(left + mCellWidth * static_cast<float>(column), y, mCellWidth, row);
  };
  for (int item = 0; item < mFixed; ++item)
    cells.push_back({place(0, Top() + static_cast<float>(item) * row), item});
  // The view counts in pixels, the cells in units.
  const float at = static_cast<float>(scroll.PixelsY()) / mMeasure.scale,
              bottom = Top() + static_cast<float>(mRows) * row;
  const bool up = at > 0.5f, down = at < scroll.Max(ScrollView::kY) - 0.5f;
  const IRECT upper = place(0, Top() + static_cast<float>(mFixed) * row),
              lower = place(mColumns - 1, bottom - row);
  if (up) cells.push_back({upper, -1, EArrow::Up});
  for (int column = 0; column < mColumns; ++column) {
    // What of the long column begins at the top of this one.
    const float start = at + static_cast<float>(column * mRows - (column ? mFixed : 0)) * row;
    // With 10 rows and one fixed title, the first column shows 9 scrolling rows below the title,
    // so the second starts 10 - 1 = 9 rows further on, at the very top.
    const float top = column ? Top() : upper.T;
    // Starts with the row that is cut by the top edge: at 30 with rows of 20, that is i = 1, lying
    // 10 above the top.
    for (int i = std::max(static_cast<int>(start / row), 0); i < n - mFixed; ++i) {
      const IRECT cell = place(column, top + static_cast<float>(i) * row - start);
      if (cell.T >= bottom - 0.01f) break;
      // A cell that lies under an arrow by more than half is left out, so CellOf doesn't find it.
      // One that is covered less stays, and the arrow is drawn over it.
      const auto covers = [&](bool arrow, const IRECT& by) {
        return arrow && std::fabs(cell.L - by.L) < 1 && cell.T > by.T - 0.5f * row &&
               cell.T < by.T + 0.5f * row;
      };
      if (cell.B > top + 0.01f && !covers(up, upper) && !covers(down, lower))
        cells.push_back({cell, i + mFixed});
    }
  }
  if (down) cells.push_back({lower, -1, EArrow::Down});
}

void MenuPanel::Reveal(int item) {
  if (!Scrolls() || item < mFixed) return;
  // Counted from the first item that scrolls. With rows of 20 and one title, item 5 lies at 80,
  // and 60 to 120 is asked for.
  const float row = mMeasure.rowHeight, y = static_cast<float>(item - mFixed) * row;
  scroll.Reveal({0, std::max(y - row, 0.f), 0, y + 2 * row});  // clear of the arrows
}

// What stands still covers what scrolls. The panel's edges belong to the cells beside them.
const MenuPanel::Cell* MenuPanel::CellAt(float x, float y) const {
  const IRECT inner = rect.Inset(mMeasure.padding);
  // A point outside the panel gets the cell at the nearest edge, which callers use for a pointer
  // beside it. The result is still null where the columns leave room empty.
  x = std::clamp(x, inner.L, inner.R - 0.5f);
  y = std::clamp(y, inner.T, inner.B - 0.5f);
  const Cell* found = nullptr;
  for (const Cell& cell : cells) {
    // The first match wins, and fixed cells come first in the list; only an arrow may replace it.
    if (cell.rect.Contains(x, y) && (!found || cell.arrow != EArrow::None)) found = &cell;
  }
  return found;
}

const MenuPanel::Cell* MenuPanel::CellOf(int item) const {
  for (const Cell& cell : cells) {
    if (cell.item == item && item >= 0) return &cell;
  }
  return nullptr;
}

}  // namespace iplug::igraphics
