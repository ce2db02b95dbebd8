#pragma once

#include <vector>

#include "framework/graphics/geometry.h"
#include "framework/graphics/popup_menu.h"

namespace iplug::igraphics {

// What is agreed for one opening of a menu.
struct MenuLayout {
  IRECT area;                 // where panels may lie; empty: the whole window
  int maxColumns = 1;         // for the first panel, as many as it needs
  int itemsPerColumn = 0;     // 0: as many as fit
  bool fillArea = false;      // the first panel takes the whole area
  bool openBelow = true;      // below the anchor, in its middle; else the anchor is the panel's corner
  bool callOut = false;       // with a tip that points at the anchor
  bool sparesAnchor = false;  // rather beside the anchor than over it, since it shows what the choice does
  IRECT panel;                // the first panel's place, if it is fixed
};

// One open menu: where it lies and which items its cells show. When more items than fit, titles at the top
// stay, the others scroll, and arrows take the place of the first and last of them.
struct MenuPanel {
  enum class EArrow { None, Up, Down };
  struct Cell {
    IRECT rect;
    int item = -1;  // -1 for arrows
    EArrow arrow = EArrow::None;
  };
  struct Measure {
    float cellWidth = 100;  // of the widest item
    float rowHeight = 20;
    float separatorHeight = 9;
    float padding = 4;  // between the panel's edge and its cells
  };

  IPopupMenu* menu = nullptr;
  int parentItem = -1;  // the item of the panel before this one that opened it; -1 for the first
  IRECT rect;
  std::vector<Cell> cells;
  int highlighted = -1;  // among the cells

  // Opens from `anchor`: the control for the first panel, the parent's cell for the others.
  void Place(const MenuLayout& layout, const Measure& measure, const IRECT& anchor, bool first);
  bool Scrolls() const { return mSlots < menu->NItems(); }
  void Scroll(int rows);
  int MaxOffset() const { return std::max(0, menu->NItems() - mSlots); }
  int Offset() const { return mOffset; }
  int CellAt(float x, float y) const;
  int ItemAt(int cell) const {
    return cell >= 0 && cell < static_cast<int>(cells.size()) ? cells[cell].item : -1;
  }

 private:
  void LayOut();

  Measure mMeasure;
  int mFixed = 0;  // items at the top that don't scroll
  int mSlots = 0;  // cells that fit
  int mRows = 0;   // in a column
  int mOffset = 0;
  float mCellWidth = 0;
};

}  // namespace iplug::igraphics
