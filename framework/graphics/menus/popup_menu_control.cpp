#include "framework/graphics/menus/popup_menu_control.h"

#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/menus/menu_cell.h"

namespace iplug::igraphics {
namespace {

constexpr double kOpeningClickSeconds =
    0.5;  // so long a release may still belong to the click that opened it
constexpr float kMovedDistance = 25;
constexpr float kRowSpace = 8;  // beside the text's height

}  // namespace

IPopupMenuControl::IPopupMenuControl(const IText& text) : IControl({}), mText(text) {
  Hide(true);
}

float IPopupMenuControl::CellWidth(const IGraphics& g, const IPopupMenu& menu) const {
  float width = 0;
  for (int i = 0; i < menu.NItems(); ++i) width = std::max(width, MenuItemWidth(g, mText, *menu.GetItem(i)));
  return width;
}

void IPopupMenuControl::OpenPanel(IPopupMenu& menu, int parentItem, const IRECT& anchor) {
  MenuPanel panel;
  panel.menu = &menu;
  panel.parentItem = parentItem;
  MenuPanel::Measure measure;
  measure.cellWidth = CellWidth(*Graphics(), menu);
  measure.rowHeight = mText.size + kRowSpace;
  panel.Place(mLayout, measure, anchor, mPanels.empty());
  mPanels.push_back(std::move(panel));
}

void IPopupMenuControl::Open(IPopupMenu& menu, const IRECT& anchor) {
  Close();
  mLayout = std::exchange(mNextLayout, {});
  if (menu.NItems() == 0) return;
  const IRECT window = Graphics()->GetBounds();
  if (mLayout.area.Empty()) mLayout.area = mArea.Empty() ? window.Inset(4) : mArea;
  mLayout.area = mLayout.area.Intersection(window);
  if (mLayout.area.Empty()) mLayout.area = window;
  mAnchor = anchor;
  OpenPanel(menu, -1, anchor);
  mActive = 0;
  mOpenedAt = Graphics()->Now();
  mFirstCell = -1;
  mHasFirst = mMoved = mPressedInside = mOverArrow = false;
  Place(window);
  Hide(false);
}

void IPopupMenuControl::Close() {
  if (!IsOpen()) return;
  mPanels.clear();
  mActive = -1;
  Hide(true);
}

void IPopupMenuControl::OnRescale() {
  if (IsOpen()) Collapse(false);
}

bool IPopupMenuControl::IsHit(float x, float y) const {
  return std::any_of(mPanels.begin(), mPanels.end(),
                     [&](const MenuPanel& panel) { return panel.rect.Contains(x, y); });
}

// --- Which cell the pointer means

void IPopupMenuControl::Highlight(int panel, int cell) {
  mActive = panel;
  mPanels[panel].highlighted = cell;
}

bool IPopupMenuControl::FindCell(float x, float y) {
  const int last = static_cast<int>(mPanels.size()) - 1;
  for (int i = last; i >= 0; --i) {
    if (i != last && mPanels[last].rect.Contains(x, y)) continue;  // hidden behind the deepest submenu
    const int cell = mPanels[i].rect.Contains(x, y) ? mPanels[i].CellAt(x, y) : -1;
    if (cell < 0) continue;
    Highlight(i, cell);
    return true;
  }
  return false;
}

// On the way from an item to its submenu, and just beside both.
bool IPopupMenuControl::FindCellInCorridor(float x, float y) {
  const int last = static_cast<int>(mPanels.size()) - 1;
  if (last < 1 || mPanels[last - 1].highlighted < 0) return false;
  const MenuPanel &submenu = mPanels[last], &parent = mPanels[last - 1];
  const IRECT cell = parent.cells[parent.highlighted].rect;
  const IRECT corridor{std::min(cell.L, submenu.rect.L), std::min(cell.T, submenu.rect.T) - 6,
                       std::max(cell.R, submenu.rect.R), std::max(cell.B, submenu.rect.B) + 6};
  if (!corridor.Contains(x, y)) return false;
  const bool opensRight = submenu.rect.MidX() > cell.MidX();
  const bool stillOutside = opensRight ? x < submenu.rect.L - 2 : x > submenu.rect.R + 2;
  if (stillOutside) {
    Highlight(last - 1, parent.highlighted);
  } else {
    const int under = submenu.CellAt(x, y);
    Highlight(last, under >= 0 ? under : submenu.cells.empty() ? -1 : 0);
  }
  return true;
}

void IPopupMenuControl::FindCellNearby(float x, float y) {
  const MenuPanel& active = mPanels[mActive];
  const bool inSubmenu = mPanels.size() > 1 && mPanels.back().rect.Contains(x, y);
  const IRECT zone = active.rect.Inset(-8, -20);
  int nearest = -1;
  if (!inSubmenu && zone.Contains(x, y) && !active.cells.empty()) {
    const int count = static_cast<int>(active.cells.size());
    if (y < active.cells.front().rect.T) {
      nearest = 0;
    } else if (y >= active.cells.back().rect.B) {
      nearest = count - 1;
    } else {
      for (int i = 0; i < count && nearest < 0; ++i) {
        if (y >= active.cells[i].rect.T && y < active.cells[i].rect.B) nearest = i;
      }
    }
  }
  mPanels[mActive].highlighted = nearest;
}

void IPopupMenuControl::UpdateHighlightedCell(float x, float y, bool byPointer) {
  if (mActive < 0) return;
  if (!mHasFirst) {
    mHasFirst = true;
    mFirstX = x;
    mFirstY = y;
  }
  if (!FindCell(x, y) && !FindCellInCorridor(x, y)) FindCellNearby(x, y);

  const int highlighted = mPanels[mActive].highlighted;
  const int cell = highlighted < 0 ? -1 : mActive << 16 | highlighted;
  if (mFirstCell < 0 && !mMoved) mFirstCell = cell;
  const float dx = x - mFirstX, dy = y - mFirstY;
  if (dx * dx + dy * dy > kMovedDistance * kMovedDistance || cell != mFirstCell) mMoved = true;

  UpdateSubmenus();
  if (byPointer) ScrollByArrow();
  PreviewHighlightedItem();
  SetDirty(false);
}

// The highlighted item's submenu is open, and no other one beyond the active panel.
void IPopupMenuControl::UpdateSubmenus() {
  const MenuPanel& active = mPanels[mActive];
  if (active.highlighted < 0) return;
  const int item = active.ItemAt(active.highlighted);
  const size_t next = static_cast<size_t>(mActive) + 1;
  const bool isOpen = next < mPanels.size() && mPanels[next].parentItem == item && item >= 0;
  mPanels.resize(std::min(mPanels.size(), isOpen ? next + 1 : next));
  if (isOpen) {
    mPanels[next].highlighted = -1;
    return;
  }
  const IPopupMenu::Item* chosen = mPanels[mActive].menu->GetItem(item);
  if (chosen && chosen->GetEnabled() && chosen->GetSubmenu() && chosen->GetSubmenu()->NItems() > 0) {
    const MenuPanel& parent = mPanels[mActive];
    OpenPanel(*chosen->GetSubmenu(), item, parent.cells[parent.highlighted].rect);
  }
}

void IPopupMenuControl::ScrollByArrow() {
  MenuPanel& active = mPanels[mActive];
  mOverArrow = false;
  if (active.highlighted < 0 || !active.Scrolls()) return;
  const MenuPanel::EArrow arrow = active.cells[active.highlighted].arrow;
  if (arrow == MenuPanel::EArrow::None) return;
  mOverArrow = true;
  active.Scroll(arrow == MenuPanel::EArrow::Up ? -1 : 1);
}

int IPopupMenuControl::ChoosableItem() const {
  if (mActive < 0) return -1;
  const MenuPanel& active = mPanels[mActive];
  const int idx = active.ItemAt(active.highlighted);
  const IPopupMenu::Item* item = active.menu->GetItem(idx);
  return item && item->GetIsChoosable() ? idx : -1;
}

void IPopupMenuControl::PreviewHighlightedItem() {
  const int item = ChoosableItem();
  if (item < 0) return;
  IPopupMenu* menu = mPanels[mActive].menu;
  menu->SetChosenItemIdx(item);
  Graphics()->PreviewControlValueFromPopupMenu(menu);
}

// --- Pointer

void IPopupMenuControl::OnMouseDown(float x, float y, const IMouseMod&) {
  if (!IsHit(x, y)) return Collapse(false);
  mOverArrow = false;
  mPressedInside = true;
  UpdateHighlightedCell(x, y, true);
}

void IPopupMenuControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (!IsHit(x, y)) return Collapse(false);
  const bool overArrow = mOverArrow;
  mPressedInside = true;
  UpdateHighlightedCell(x, y, true);
  mOverArrow |= overArrow;
}

void IPopupMenuControl::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  UpdateHighlightedCell(x, y, true);
}

void IPopupMenuControl::OnMouseOver(float x, float y, const IMouseMod&) {
  UpdateHighlightedCell(x, y, true);
}

void IPopupMenuControl::OnMouseUp(float x, float y, const IMouseMod&) {
  if (!IsOpen()) return;
  const bool wasOverArrow = mOverArrow;
  UpdateHighlightedCell(x, y, false);
  if (!IsOpen()) return;
  const bool late = Graphics()->Now() - mOpenedAt >= kOpeningClickSeconds;
  const bool counts = mPressedInside || mMoved || (IsHit(x, y) && late);
  mPressedInside = false;
  if (!counts) return;
  if (wasOverArrow || mOverArrow) {
    mOverArrow = false;
  } else if (!IsHit(x, y)) {
    Collapse(false);
  } else if (ChoosableItem() >= 0) {
    Collapse(true);
  }
}

void IPopupMenuControl::OnMouseWheel(float x, float y, const IMouseMod&, float d) {
  if (mActive < 0) return;
  UpdateHighlightedCell(x, y, false);
  if (mActive < 0) return;
  if (d != 0) mPanels[mActive].Scroll(d > 0 ? -1 : 1);
  UpdateHighlightedCell(x, y, false);
}

void IPopupMenuControl::Collapse(bool choose) {
  IPopupMenu* menu = nullptr;
  if (choose) {
    menu = mPanels[mActive].menu;
    menu->SetChosenItemIdx(ChoosableItem());
  }
  IGraphics* graphics = Graphics();
  Close();
  if (menu && menu->GetFunction()) {
    const IPopupMenu::Function function = menu->GetFunction();
    function(menu);
  }
  graphics->SetControlValueAfterPopupMenu(menu);
}

// --- Picture

void IPopupMenuControl::Draw(IGraphics& g) {
  for (size_t p = 0; p < mPanels.size(); ++p) {
    const MenuPanel& panel = mPanels[p];
    DrawCard(g, panel.rect, mColors.panel);
    if (p == 0 && mLayout.callOut && panel.rect.T >= mAnchor.B) {
      const float x = std::clamp(mAnchor.MidX(), panel.rect.L + 14, panel.rect.R - 14), y = panel.rect.T + 1;
      g.FillTriangle(mColors.panel, x - 7, y, x, y - 7, x + 7, y);
    }
    for (size_t i = 0; i < panel.cells.size(); ++i) {
      const MenuPanel::Cell& cell = panel.cells[i];
      const bool highlighted = static_cast<int>(i) == panel.highlighted;
      if (cell.arrow != MenuPanel::EArrow::None) {
        const float x = cell.rect.MidX(), y = cell.rect.MidY(),
                    up = cell.arrow == MenuPanel::EArrow::Up ? 3 : -3;
        const IColor c = highlighted ? mColors.highlightedText : mColors.disabledText;
        g.FillTriangle(c, x - 6, y + up, x + 6, y + up, x, y - up);
        continue;
      }
      const IPopupMenu::Item* item = panel.menu->GetItem(cell.item);
      if (!item) continue;
      if (item->GetIsSeparator()) {
        const IRECT r = cell.rect.Inset(kMenuTextPadding, 0);
        g.DrawLine(mColors.separator, r.L, r.MidY(), r.R, r.MidY());
        continue;
      }
      const bool active = highlighted && item->GetEnabled() && !item->GetIsTitle();
      if (active) g.FillRoundRect(mColors.cell, cell.rect, look::kCorner);
      const IColor color = active                                      ? mColors.highlightedText
                           : item->GetEnabled() && !item->GetIsTitle() ? mColors.text
                                                                       : mColors.disabledText;
      DrawMenuItem(g, item->GetIsTitle() ? mText.WithFont(kBoldFont) : mText, color, *item, cell.rect);
    }
  }
}

}  // namespace iplug::igraphics
