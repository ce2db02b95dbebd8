#pragma once

#include <algorithm>
#include <vector>

#include "framework/graphics/control.h"
#include "framework/graphics/menus/menu_panel.h"
#include "framework/graphics/style.h"

namespace iplug::igraphics {

struct MenuColors {
  IColor panel = look::kCard;
  IColor cell = look::kCardCell;  // what the pointer rests on
  IColor highlightedText = COLOR_WHITE;
  IColor text = look::kCardText;
  IColor disabledText = look::kCardTextQuiet;
  IColor separator = look::kCardTextQuiet;
};

// The drawn menu: one for the whole context, above all controls. Whatever the pointer rests on can be
// previewed by the control that opened it.
class IPopupMenuControl : public IControl {
 public:
  explicit IPopupMenuControl(const IText& text);

  void SetText(const IText& text) { mText = text; }
  void SetArea(const IRECT& area) { mArea = area; }  // where menus may lie; empty: the whole window
  // For the next opening only.
  MenuLayout& NextLayout() { return mNextLayout; }

  void Open(IPopupMenu& menu, const IRECT& anchor);
  void Close();  // without telling anybody
  bool IsOpen() const { return !mPanels.empty(); }
  const std::vector<MenuPanel>& Panels() const { return mPanels; }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override {}
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  // Arrows, Return and the like; letters go on playing.
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;
  bool IsDirty() override;  // also scrolls
  void OnRescale() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  void OpenPanel(IPopupMenu& menu, int parentItem, const IRECT& anchor, const MenuLayout& layout);
  void OpenSubmenu(int panel, int item);
  void OpenAtChecked();
  void PointAt(float x, float y);
  bool IsOnTheWay(float x, float y);
  void UpdateHighlightedCell(float x, float y, bool byPointer);
  bool FindCell(float x, float y);
  bool FindCellInCorridor(float x, float y);
  void FindCellNearby(float x, float y);
  void Highlight(int panel, int item);
  void UpdateSubmenus(bool opensMore);
  void ScrollByArrow();
  const IPopupMenu::Item* HighlightedItem() const;  // in the active panel; null: none
  bool IsAtArrow(float x) const;  // at the right end of a cell whose item can be chosen and has a submenu
  MenuPanel* PanelAt(float x, float y);
  bool IsFree(float x, float y);  // room of a browser that holds no names
  void Step(int way);
  void StepAside(int way);
  void PreviewHighlightedItem();
  void Collapse(bool choose);
  int ChoosableItem() const;  // highlighted in the active panel; -1: none
  void DrawCell(IGraphics& g, const MenuPanel& panel, const MenuPanel::Cell& cell,
                const IPopupMenu::Item& item) const;
  float CellWidth(const IGraphics& g, const IPopupMenu& menu) const;
  IText Text() const { return mText.WithSize(std::max(mText.size, mLayout.textSize)); }

  IText mText;
  MenuColors mColors;
  IRECT mArea;
  MenuLayout mNextLayout, mLayout;
  IRECT mAnchor;

  std::vector<MenuPanel> mPanels;  // each opened by an item of the one before it
  int mActive = -1;
  double mOpenedAt = 0;
  float mFirstX = 0, mFirstY = 0;
  int mFirstCell = -1;
  bool mHasFirst = false;
  bool mMoved = false;
  bool mPressedInside = false;
  bool mByKeys = false;            // the highlighted item was chosen by keys: scrolling doesn't change it
  float mTrailX = 0, mTrailY = 0;  // where the pointer was a little earlier
  double mMovedAt = 0;
  bool mPasses = false;  // over another item, on its way to the column that is open
  int mScrollArrow = 0;  // that the pointer rests on: -1 up, 1 down
  double mArrowSince = 0;
  double mLastFrame = 0;
  int mPulled = -1;              // the panel whose thumb or content is held
  bool mScrolledByHand = false;  // then the release chooses nothing
};

}  // namespace iplug::igraphics
