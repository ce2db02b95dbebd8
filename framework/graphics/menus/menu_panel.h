#pragma once

#include <vector>

#include "framework/graphics/geometry.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/scroll_view.h"

namespace iplug::igraphics {

// What is agreed for one opening of a menu.
struct MenuLayout {
  IRECT area;                   // where panels may lie; empty: the whole window
  int maxColumns = 1;           // for the first panel, as many as it needs
  int itemsPerColumn = 0;       // 0: as many as fit
  bool fillArea = false;        // the first panel takes the whole area
  bool openBelow = true;        // below the anchor, in its middle; else the anchor is the panel's corner
  bool asWideAsAnchor = false;  // at least: the list of a field
  bool callOut = false;         // with a tip that points at the anchor
  bool sparesAnchor = false;    // rather beside the anchor than over it, since it shows what the choice does
  float textSize = 0;           // at least; rows grow with it
  IRECT panel;                  // the first panel's place, if it is fixed
  // The names in a folder fill the area beside it, in as many columns as fit. It opens at the item that is
  // checked.
  bool browses = false;
};

// One open menu: where it lies and which items its cells show. What doesn't fit scrolls, like a text in
// columns: the end of one goes on at the top of the next. Titles at the top stay, and arrows cover the first
// and the last row while there is more.
class MenuPanel {
 public:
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
    float scale = 1;    // pixels for a unit
  };

  IPopupMenu* menu = nullptr;
  int parentItem = -1;  // the item of the panel before this one that opened it; -1 for the first
  IRECT rect;
  std::vector<Cell> cells;  // those in sight, fixed ones first and the lower arrow last
  int highlighted = -1;     // the item
  ScrollView scroll;        // of all columns as if they were one

  // Opens from `anchor`: the control for the first panel, the parent's cell for the others.
  void Place(const MenuLayout& layout, const Measure& measure, const IRECT& anchor, bool first);
  void LayOut();  // after the view has moved
  bool Scrolls() const { return scroll.Max(ScrollView::kY) > 0; }
  void Reveal(int item);
  int Rows() const { return mRows; }    // of a column
  int Fixed() const { return mFixed; }  // items at the top that don't scroll
  const Cell* CellAt(float x, float y) const;
  const Cell* CellOf(int item) const;  // null while it is out of sight

 private:
  float Top() const { return rect.T + mMeasure.padding; }
  void Fill(const IRECT& room, int columns);

  Measure mMeasure;
  int mFixed = 0;
  int mRows = 0;
  int mColumns = 1;
  float mCellWidth = 0;
};

}  // namespace iplug::igraphics
