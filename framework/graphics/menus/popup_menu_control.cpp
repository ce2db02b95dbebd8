/*
 * Runs an open popup menu as a stack of panels, each after the first opened by an item of the one
 * before. mActive and the highlighted item of that panel say what is meant at the moment; pointer
 * and keys both change these, then bring the submenus and the preview in line. IsDirty moves the
 * scrolling and catches up on highlights that were held back. Collapse closes all panels and
 * reports the result. Opening or dropping a panel changes mPanels, so references into it must not
 * be used afterwards.
 */
#include "framework/graphics/menus/popup_menu_control.h"

#include <cmath>
#include <utility>

#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/menus/menu_cell.h"

namespace iplug::igraphics {
namespace {

constexpr double kOpeningClickSeconds =
    0.5;  // so long a release may still belong to the click that opened it
constexpr float kMovedDistance = 25;
constexpr float kTrail = 16;  // so much of the pointer's way tells where it heads
constexpr double kPauseSeconds = 0.05, kRestSeconds = 0.2;
constexpr float kRowSpace = 8;    // beside the text's height
constexpr size_t kMeasured = 64;  // of the longest texts: one of them is the widest
constexpr double kArrowSpeed = 320, kArrowGains = 900, kFullSpeedAfter = 3;  // units in a second, and seconds

// Submenus of choosable items don't count, since OpenAtChecked doesn't walk into them. Both have
// to use the same condition: it guarantees that a folder opened on the way contains something to
// stop at.
bool HoldsChecked(const IPopupMenu& menu) {
  for (int i = 0; i < menu.NItems(); ++i) {
    const IPopupMenu::Item& item = *menu.GetItem(i);
    if (item.GetChecked() ||
        (item.GetSubmenu() && !item.GetIsChoosable() && HoldsChecked(*item.GetSubmenu())))
      return true;
  }
  return false;
}

}  // namespace

IPopupMenuControl::IPopupMenuControl(const IText& text) : IControl({}), mText(text) {
  Hide(true);
}

float IPopupMenuControl::CellWidth(const IGraphics& g, const IPopupMenu& menu) const {
  std::vector<const IPopupMenu::Item*> items;
  for (int i = 0; i < menu.NItems(); ++i) items.push_back(menu.GetItem(i));
  if (items.size() > kMeasured) {
    // Only brings the 64 longest texts to the front, in no order, which is enough for a maximum.
    // The items are pointers into the menu, so the menu itself isn't rearranged.
    std::nth_element(items.begin(), items.begin() + kMeasured, items.end(),
                     [](const auto* a, const auto* b) { return a->GetText().size() > b->GetText().size(); });
    items.resize(kMeasured);
  }
  float width = 0;
  const IText text = Text();
  for (const IPopupMenu::Item* item : items) width = std::max(width, MenuItemWidth(g, text, *item));
  return width;
}

void IPopupMenuControl::OpenPanel(IPopupMenu& menu, int parentItem, const IRECT& anchor,
                                  const MenuLayout& layout) {
  MenuPanel panel;
  panel.menu = &menu;
  panel.parentItem = parentItem;
  MenuPanel::Measure measure;
  measure.cellWidth = CellWidth(*Graphics(), menu);
  measure.rowHeight = Text().size + kRowSpace;
  measure.scale = Graphics()->GetBackingPixelScale();
  // Whether this is the first panel is read from the stack, so Place has to run before the push.
  panel.Place(layout, measure, anchor, mPanels.empty());
  mPanels.push_back(std::move(panel));
}

void IPopupMenuControl::OpenSubmenu(int panel, int idx) {
  const MenuPanel& parent = mPanels[panel];
  const IPopupMenu::Item* item = parent.menu->GetItem(idx);
  // There is no cell while the item is out of sight, and then no submenu opens. Whoever opens one
  // for a hidden item has to scroll and lay out first.
  const MenuPanel::Cell* cell = parent.CellOf(idx);
  if (!item || !cell || !item->GetEnabled() || !item->GetSubmenu() || item->GetSubmenu()->NItems() == 0)
    return;
  MenuLayout layout = mLayout;
  IRECT anchor = cell->rect;
  if (item->GetIsChoosable()) {
    layout.browses = false;  // a few things that can be done with the item
  } else if (panel == 0 && mLayout.browses) {
    // Place adds the padding again. For a panel from 100 to 300 whose cell begins at 104, this
    // gives 296, and with a padding of 4 the next panel starts at 300, edge to edge.
    anchor.R = parent.rect.R - (anchor.L - parent.rect.L);  // nothing shows between the two
  }
  OpenPanel(*item->GetSubmenu(), idx, anchor, layout);
}

// All folders on the way are open.
void IPopupMenuControl::OpenAtChecked() {
  while (true) {
    MenuPanel& panel = mPanels.back();
    for (int i = 0; i < panel.menu->NItems(); ++i) {
      const IPopupMenu::Item& item = *panel.menu->GetItem(i);
      const bool leads = item.GetSubmenu() && !item.GetIsChoosable() && HoldsChecked(*item.GetSubmenu());
      // The first item that is checked, or leads to a checked one, decides; later ones are
      // ignored.
      if (!item.GetChecked() && !leads) continue;
      panel.Reveal(i);
      // Reveal only sets a target to glide to. The jump and the layout put the cell in place at
      // once, as OpenSubmenu needs it.
      panel.scroll.JumpTo(0, panel.scroll.TargetY());
      panel.LayOut();
      mActive = static_cast<int>(mPanels.size()) - 1;
      panel.highlighted = i;
      // This may move mPanels in memory, so `panel` is not touched again before the loop takes the
      // new last one.
      if (leads) OpenSubmenu(mActive, i);
      break;
    }
    if (mActive < static_cast<int>(mPanels.size()) - 1) continue;  // one more was opened
    return;
  }
}

void IPopupMenuControl::Open(IPopupMenu& menu, const IRECT& anchor) {
  Close();
  // The prepared layout serves one opening and is used up even if the menu turns out to be empty.
  mLayout = std::exchange(mNextLayout, {});
  if (menu.NItems() == 0) return;
  const IRECT window = Graphics()->GetBounds();
  // The layout's own area goes first, then the control's, then the window less a small margin. If
  // nothing of it lies in the window, the whole window is taken.
  if (mLayout.area.Empty()) mLayout.area = mArea.Empty() ? window.Inset(4) : mArea;
  mLayout.area = mLayout.area.Intersection(window);
  if (mLayout.area.Empty()) mLayout.area = window;
  mAnchor = anchor;
  OpenPanel(menu, -1, anchor, mLayout);
  mActive = 0;
  mOpenedAt = mLastFrame = Graphics()->Now();
  mFirstCell = mPulled = -1;
  mHasFirst = mMoved = mPressedInside = mScrolledByHand = false;
  mScrollArrow = 0;
  mPasses = false;
  Graphics()->GetMouseLocation(mTrailX, mTrailY);
  // A browser starts as if led by keys, so the highlight set by OpenAtChecked isn't lost to a
  // resting pointer when the panel scrolls.
  mByKeys = mLayout.browses;
  if (mLayout.browses) OpenAtChecked();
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
  // The panels were placed for the old size, so the menu closes without a choice.
  if (IsOpen()) Collapse(false);
}

bool IPopupMenuControl::IsHit(float x, float y) const {
  return std::any_of(mPanels.begin(), mPanels.end(),
                     [&](const MenuPanel& panel) { return panel.rect.Contains(x, y); });
}

// --- Which cell the pointer means

MenuPanel* IPopupMenuControl::PanelAt(float x, float y) {
  // From the last panel back, since later ones are drawn over earlier ones.
  for (size_t i = mPanels.size(); i-- > 0;) {
    if (mPanels[i].rect.Contains(x, y)) return &mPanels[i];
  }
  return nullptr;
}

// To the eye it lies beside the menu: nothing is pointed at there, and a click closes the browser.
bool IPopupMenuControl::IsFree(float x, float y) {
  const MenuPanel* panel = PanelAt(x, y);
  return mLayout.browses && panel && !panel->Scrolls() && !panel->CellAt(x, y);
}

void IPopupMenuControl::Highlight(int panel, int item) {
  mActive = panel;
  mPanels[panel].highlighted = item;
}

bool IPopupMenuControl::FindCell(float x, float y) {
  const MenuPanel* panel = PanelAt(x, y);  // others are hidden behind it
  const MenuPanel::Cell* cell = panel ? panel->CellAt(x, y) : nullptr;
  if (!cell) return false;
  const int arrow = cell->arrow == MenuPanel::EArrow::None ? 0
                    : cell->arrow == MenuPanel::EArrow::Up ? -1
                                                           : 1;
  // The time is taken only when the arrow changes, so the scrolling speeds up for as long as the
  // pointer stays on it.
  if (std::exchange(mScrollArrow, arrow) != arrow) mArrowSince = Graphics()->Now();
  // An arrow's cell carries -1, so nothing is highlighted while the pointer is on one.
  Highlight(static_cast<int>(panel - mPanels.data()), cell->item);
  return true;
}

// On the way from an item to its submenu, and just beside both.
bool IPopupMenuControl::FindCellInCorridor(float x, float y) {
  const int last = static_cast<int>(mPanels.size()) - 1;
  if (last < 1) return false;
  const MenuPanel &submenu = mPanels[last], &parent = mPanels[last - 1];
  const MenuPanel::Cell* from = parent.CellOf(parent.highlighted);
  if (!from) return false;
  const IRECT cell = from->rect;
  // The box around the parent's cell and the submenu, with 6 units more above and below. A slanted
  // way past the corner of the parent panel thus keeps the submenu open.
  const IRECT corridor{std::min(cell.L, submenu.rect.L), std::min(cell.T, submenu.rect.T) - 6,
                       std::max(cell.R, submenu.rect.R), std::max(cell.B, submenu.rect.B) + 6};
  if (!corridor.Contains(x, y)) return false;
  // Until the pointer is within 2 units of the submenu, the parent's item stays highlighted. After
  // that CellAt picks the submenu's nearest cell, even for a point above or below it.
  const bool opensRight = submenu.rect.MidX() > cell.MidX();
  const bool stillOutside = opensRight ? x < submenu.rect.L - 2 : x > submenu.rect.R + 2;
  if (stillOutside) {
    Highlight(last - 1, parent.highlighted);
  } else if (const MenuPanel::Cell* nearest = submenu.CellAt(x, y)) {
    Highlight(last, nearest->item);
  }
  return true;
}

void IPopupMenuControl::FindCellNearby(float x, float y) {
  if (mLayout.browses) return;  // it shows what plays until somebody points at another one
  const MenuPanel& active = mPanels[mActive];
  const bool inSubmenu = mPanels.size() > 1 && mPanels.back().rect.Contains(x, y);
  // Negative insets widen the panel, by 8 units at the sides and 20 above and below. Further away
  // nothing is highlighted.
  const IRECT zone = active.rect.Inset(-8, -20);
  int nearest = -1;
  if (!inSubmenu && zone.Contains(x, y) && !active.cells.empty()) {
    if (y < active.cells.front().rect.T) {
      nearest = active.cells.front().item;
    } else if (y >= active.cells.back().rect.B) {
      nearest = active.cells.back().item;
    } else {
      for (const MenuPanel::Cell& cell : active.cells) {
        // With several columns, the first one that has a cell at this height is taken.
        if (nearest < 0 && y >= cell.rect.T && y < cell.rect.B) nearest = cell.item;
      }
    }
  }
  mPanels[mActive].highlighted = nearest;
}

// The straight way from a folder to a name in its open column crosses other folders. They open when the
// pointer rests on them, or when it clearly goes elsewhere.
bool IPopupMenuControl::IsOnTheWay(float x, float y) {
  const float wayX = x - mTrailX, wayY = y - mTrailY, way = std::hypot(wayX, wayY);
  if (way > kTrail) {
    // Pulls the trail's start along so that it stays 16 units behind the pointer. The direction
    // therefore comes from the last stretch and not from a single event.
    mTrailX = x - wayX * kTrail / way;
    mTrailY = y - wayY * kTrail / way;
  }
  const MenuPanel* under = PanelAt(x, y);
  const MenuPanel::Cell* cell = under ? under->CellAt(x, y) : nullptr;
  // Only a cell with a further column open beside it can be in the way. This also makes `under +
  // 1` below valid.
  if (!cell || cell->item < 0 || under == &mPanels.back()) return false;
  const MenuPanel& column = *(under + 1);
  if (cell->item == column.parentItem) return false;
  if (way < 0.9f * kTrail) return true;  // nobody knows yet
  const bool isRight = column.rect.MidX() > under->rect.MidX();
  const float ahead = (isRight ? wayX : -wayX) + 0.25f;  // positions come in whole pixels
  const float left = std::max(isRight ? column.rect.L - x : x - column.rect.R, 0.f);
  // Extends the trail to the column's near edge. With a way of 12 across and 8 down and 98 units
  // left, ahead is 12.25, so the pointer would arrive 8 * 98 / 12.25 = 64 lower.
  const float arrivesAt = y + wayY * left / ahead;
  // A pointer that moves away has a negative or zero `ahead`, which makes arrivesAt meaningless;
  // hence the first test.
  return ahead > 0 && arrivesAt >= column.rect.T && arrivesAt <= column.rect.B;
}

void IPopupMenuControl::PointAt(float x, float y) {
  mMovedAt = Graphics()->Now();
  // While the pointer is only passing, the highlight stays as it is. IsDirty sets it later if the
  // pointer comes to rest.
  mPasses = IsOnTheWay(x, y);
  if (!mPasses) UpdateHighlightedCell(x, y, true);
}

void IPopupMenuControl::UpdateHighlightedCell(float x, float y, bool byPointer) {
  if (mActive < 0) return;
  mPasses = false;
  // Over the empty part of a browser the highlight and the open columns stay.
  if (IsFree(x, y)) {
    mScrollArrow = 0;
    return;
  }
  if (!mHasFirst) {
    mHasFirst = true;
    mFirstX = x;
    mFirstY = y;
  }
  if (byPointer) mByKeys = false;
  mScrollArrow = PanelAt(x, y) ? mScrollArrow : 0;
  if (!FindCell(x, y) && !FindCellInCorridor(x, y)) FindCellNearby(x, y);

  const int highlighted = mPanels[mActive].highlighted;
  // Panel and item in one number, so the same row of another panel counts as a different cell:
  // item 3 of panel 1 is 65536 + 3 = 65539. Item numbers must stay below 65536 for this.
  const int cell = highlighted < 0 ? -1 : mActive << 16 | highlighted;
  // The first cell found is not a move, even if the pointer was on none at first.
  if (mFirstCell < 0 && !mMoved) mFirstCell = cell;
  const float dx = x - mFirstX, dy = y - mFirstY;
  // Tells a drag from the click that opened the menu. A way of 15 by 20 is exactly 25 and doesn't
  // count yet, but reaching another cell does at once. It stays true until the next opening.
  if (dx * dx + dy * dy > kMovedDistance * kMovedDistance || cell != mFirstCell) mMoved = true;

  UpdateSubmenus(IsAtArrow(x));
  PreviewHighlightedItem();
  SetDirty(false);
}

const IPopupMenu::Item* IPopupMenuControl::HighlightedItem() const {
  return mActive < 0 ? nullptr : mPanels[mActive].menu->GetItem(mPanels[mActive].highlighted);
}

bool IPopupMenuControl::IsAtArrow(float x) const {
  const IPopupMenu::Item* item = HighlightedItem();
  const MenuPanel::Cell* cell = item ? mPanels[mActive].CellOf(mPanels[mActive].highlighted) : nullptr;
  // The arrow's zone is the last 20 + 12 = 32 units of the cell. It exists only where a click
  // elsewhere on the item would choose it.
  return cell && item->GetIsChoosable() && item->GetSubmenu() &&
         x >= cell->rect.R - kMenuMarkSpace - kMenuTextPadding;
}

// The highlighted item's submenu is open, and no other one beyond the active panel. What can be chosen itself
// opens its submenu only when it is asked to: it would cover the next names.
void IPopupMenuControl::UpdateSubmenus(bool opensMore) {
  const MenuPanel& active = mPanels[mActive];
  const IPopupMenu::Item* item = HighlightedItem();
  // On a scroll arrow, or on nothing, the open submenus stay.
  if (!item) return;
  const size_t next = static_cast<size_t>(mActive) + 1;
  const bool opens = !item->GetIsChoosable() || opensMore;
  const bool isOpen = opens && next < mPanels.size() && mPanels[next].parentItem == active.highlighted;
  // Drops all panels beyond the active one, except the submenu that is already right. It then
  // keeps its scroll position instead of being built anew.
  mPanels.resize(std::min(mPanels.size(), isOpen ? next + 1 : next));
  if (isOpen) {
    // The pointer is back on the parent, so nothing in the submenu is meant. With keys its
    // highlight is kept, and stepping in again returns to the same item.
    if (!mByKeys) mPanels[next].highlighted = -1;
  } else if (opens) {
    OpenSubmenu(mActive, mPanels[mActive].highlighted);
  }
}

int IPopupMenuControl::ChoosableItem() const {
  const IPopupMenu::Item* item = HighlightedItem();
  return item && item->GetIsChoosable() ? mPanels[mActive].highlighted : -1;
}

void IPopupMenuControl::PreviewHighlightedItem() {
  const int item = ChoosableItem();
  if (item < 0) return;
  IPopupMenu* menu = mPanels[mActive].menu;
  // The choice is written into the menu while it is still open, before the control is told to show
  // it.
  menu->SetChosenItemIdx(item);
  Graphics()->PreviewControlValueFromPopupMenu(menu);
}

// --- Pointer

void IPopupMenuControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  MenuPanel* panel = PanelAt(x, y);
  if (!panel) return Collapse(false);
  // The trail begins anew at the press, or an old direction would decide what is on the way.
  mTrailX = x;
  mTrailY = y;
  mPressedInside = true;
  // The thumb counts as scrolling from the press on. A touch on the content does so only once it
  // is dragged, so a plain tap can still choose.
  mScrolledByHand = panel->scroll.GrabThumb(x, y);
  if (mod.IsTouch() && !mScrolledByHand && panel->Scrolls()) panel->scroll.GrabContent(x, y);
  if (panel->scroll.IsHeld()) mPulled = static_cast<int>(panel - mPanels.data());
  if (!mScrolledByHand) UpdateHighlightedCell(x, y, true);
}

void IPopupMenuControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  OnMouseDown(x, y, mod);
}

void IPopupMenuControl::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  // The index is checked because the highlight set by the press may have closed the panel that was
  // grabbed.
  if (mPulled >= 0 && mPulled < static_cast<int>(mPanels.size())) {
    mScrolledByHand = true;
    mPanels[static_cast<size_t>(mPulled)].scroll.Pull(x, y);
    return;
  }
  PointAt(x, y);
}

void IPopupMenuControl::OnMouseOver(float x, float y, const IMouseMod&) {
  PointAt(x, y);
}

void IPopupMenuControl::OnTouchCancelled(float, float, const IMouseMod&) {
  for (MenuPanel& panel : mPanels) panel.scroll.LetGo();
  mPulled = -1;
  mPressedInside = mScrolledByHand = false;
}

void IPopupMenuControl::OnMouseUp(float x, float y, const IMouseMod& mod) {
  if (!IsOpen()) return;
  // Saved first, because the call below clears both.
  const bool scrolled = mScrolledByHand, pressedInside = mPressedInside;
  OnTouchCancelled(x, y, mod);
  if (scrolled) return;
  const MenuPanel* panel = PanelAt(x, y);
  // Worked out before the highlight is updated, which may open or drop panels and leave `panel`
  // dangling.
  const bool isOnItem = panel && panel->CellAt(x, y), isBeside = !panel || IsFree(x, y);
  UpdateHighlightedCell(x, y, false);
  const bool late = Graphics()->Now() - mOpenedAt >= kOpeningClickSeconds;
  // The release of the opening click must neither choose nor close. It counts if the press was in
  // the menu, if the pointer has moved, or if it comes over a panel half a second or more after
  // opening.
  const bool counts = pressedInside || mMoved || (IsHit(x, y) && late);
  if (!counts || mScrollArrow != 0) return;
  if (isBeside) {
    // A folder and the arrow zone of a choosable item fall through both cases, so the menu stays
    // open.
    Collapse(false);
  } else if (isOnItem && !IsAtArrow(x) && ChoosableItem() >= 0) {
    Collapse(true);
  }
}

void IPopupMenuControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  MenuPanel* panel = PanelAt(x, y);
  if (panel) panel->scroll.Wheel(mod, d);
  // From now on the highlight follows the pointer while the cells move under it.
  mByKeys = false;
}

// --- Scrolling

void IPopupMenuControl::ScrollByArrow() {
  if (mScrollArrow == 0 || mActive < 0) return;
  const double now = Graphics()->Now(),
               rests = std::min(now - mArrowSince, kFullSpeedAfter) / kFullSpeedAfter;
  // The speed grows with the square of the time: 320 at first, 320 + 900 * 0.25 = 545 after 1.5
  // seconds, 1220 from 3 seconds on. A frame counts for 0.1 seconds at most, so a hitch doesn't
  // make the list leap.
  const double way = (kArrowSpeed + kArrowGains * rests * rests) * std::min(now - mLastFrame, 0.1);
  mPanels[mActive].scroll.GlideBy(0, static_cast<float>(way * mScrollArrow));
}

bool IPopupMenuControl::IsDirty() {
  if (!IsOpen()) return IControl::IsDirty();
  const double now = Graphics()->Now();
  // Needs the time of the previous frame, so mLastFrame is set only afterwards.
  ScrollByArrow();
  mLastFrame = now;
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  if (now - mMovedAt >= kPauseSeconds) {  // a new way begins here
    mTrailX = x;
    mTrailY = y;
  }
  // The pointer has rested on a cell it seemed only to cross, so that cell is meant after all.
  if (mPasses && now - mMovedAt >= kRestSeconds) UpdateHighlightedCell(x, y, true);
  bool moved = false;
  for (MenuPanel& panel : mPanels) {
    if (!panel.scroll.IsMoving() || !panel.scroll.Advance(now)) continue;
    panel.LayOut();
    moved = true;
  }
  if (moved) {
    // Other cells now lie under the resting pointer. This waits until the loop is done, as it may
    // change mPanels, and is left out while keys lead or a hand pulls.
    if (!mByKeys && mPulled < 0 && IsHit(x, y)) UpdateHighlightedCell(x, y, false);
    SetDirty(false);
  }
  return IControl::IsDirty();
}

// --- Keys

void IPopupMenuControl::Step(int way) {
  MenuPanel& panel = mPanels[mActive];
  const int n = panel.menu->NItems(), sign = way < 0 ? -1 : 1;
  // With nothing highlighted, Down begins at item 0 and Up, in the next line, at the last. Larger
  // steps may overshoot; the clamp brings them to an end, which is how Home and End work.
  int item = panel.highlighted < 0 && way > 0 ? way - 1 : panel.highlighted + way;
  if (panel.highlighted < 0 && way == -1) item = n - 1;
  item = std::clamp(item, 0, n - 1);
  const auto canRest = [&](int i) {
    const IPopupMenu::Item& it = *panel.menu->GetItem(i);
    return it.GetEnabled() && !it.GetIsTitle() && !it.GetIsSeparator();
  };
  // Goes on in the same direction past titles, separators and disabled items.
  int at = item;
  while (at >= 0 && at < n && !canRest(at)) at += sign;
  // If that ran off the end, searches back from where it began. Up from item 1 below a title at 0
  // runs out at -1, then turns back from 0 to 1, so the highlight stays. If no item can rest,
  // nothing changes.
  for (at = at < 0 || at >= n ? item : at; at >= 0 && at < n && !canRest(at);) at -= sign;
  if (at < 0 || at >= n) return;
  panel.highlighted = at;
  panel.Reveal(at);
}

// To the next column, or into a submenu and out of it.
void IPopupMenuControl::StepAside(int way) {
  const MenuPanel& panel = mPanels[mActive];
  const IPopupMenu::Item* item = HighlightedItem();
  // One column holds Rows() items, so with 10 rows item 3 has item 13 beside it. A folder doesn't
  // step across: to the right it opens.
  const int beside = panel.highlighted + way * panel.Rows();
  const bool isFolder = item && item->GetSubmenu() && !item->GetIsChoosable();
  if (!isFolder && item && beside >= panel.Fixed() && beside < panel.menu->NItems())
    return Step(beside - panel.highlighted);
  if (way < 0) {
    // The panel that is left isn't removed here; OnKeyDown calls UpdateSubmenus afterwards, which
    // decides whether it stays.
    if (mActive > 0) --mActive;
    return;
  }
  if (!item || !item->GetSubmenu()) return;
  UpdateSubmenus(true);
  // Nothing was opened, for instance because the item is disabled or its submenu is empty.
  if (mActive + 1 >= static_cast<int>(mPanels.size())) return;
  ++mActive;
  if (mPanels[mActive].highlighted < 0) Step(1);
}

bool IPopupMenuControl::OnKeyDown(float, float, const IKeyPress& key) {
  if (mActive < 0) return false;
  // Set before the steps, since UpdateSubmenus reads it; a key that isn't handled puts the old
  // value back.
  const bool wasByKeys = std::exchange(mByKeys, true);
  mScrollArrow = 0;
  mPasses = false;
  // One row less than a column, so that a page overlaps the one before, but at least 1, or the key
  // would do nothing.
  const int page = std::max(mPanels[mActive].Rows() - 1, 1);
  switch (key.VK) {
    case kVK_UP:
      Step(-1);
      break;
    case kVK_DOWN:
      Step(1);
      break;
    case kVK_PRIOR:
      Step(-page);
      break;
    case kVK_NEXT:
      Step(page);
      break;
    case kVK_HOME:
      Step(-mPanels[mActive].menu->NItems());
      break;
    case kVK_END:
      Step(mPanels[mActive].menu->NItems());
      break;
    case kVK_LEFT:
      StepAside(-1);
      break;
    case kVK_RIGHT:
      StepAside(1);
      break;
    case kVK_RETURN:
      if (ChoosableItem() >= 0) {
        Collapse(true);
        // Collapse has emptied mPanels, so the common end below must not run.
        return true;
      }
      StepAside(1);
      break;
    default:
      mByKeys = wasByKeys;
      return false;
  }
  // The user has acted, so the next release of the pointer counts even if it comes early.
  mMoved = true;
  UpdateSubmenus(false);
  PreviewHighlightedItem();
  SetDirty(false);
  return true;
}

// --- The end

void IPopupMenuControl::Collapse(bool choose) {
  IPopupMenu* menu = nullptr;
  if (choose) {
    // The menu and the item have to be read before Close, which clears the panels and mActive.
    menu = mPanels[mActive].menu;
    menu->SetChosenItemIdx(ChoosableItem());
  }
  IGraphics* graphics = Graphics();
  // Comes before the callback, so a menu that the callback opens isn't closed again here.
  Close();
  if (menu && menu->GetFunction()) {
    // A copy, so the callable survives even if the callback gives the menu another function.
    const IPopupMenu::Function function = menu->GetFunction();
    function(menu);
  }
  // Without a choice this is null, and it is called in that case too.
  graphics->SetControlValueAfterPopupMenu(menu);
}

// --- Picture

void IPopupMenuControl::DrawCell(IGraphics& g, const MenuPanel& panel, const MenuPanel::Cell& cell,
                                 const IPopupMenu::Item& item) const {
  if (item.GetIsSeparator()) {
    const IRECT r = cell.rect.Inset(kMenuTextPadding, 0);
    return g.DrawLine(mColors.separator, r.L, r.MidY(), r.R, r.MidY());
  }
  const bool usable = item.GetEnabled() && !item.GetIsTitle();
  // A title or disabled item may hold the highlight under the pointer, but it isn't shown as such.
  const bool active = cell.item == panel.highlighted && usable;
  if (active) g.FillRoundRect(mColors.cell, cell.rect, look::kCorner);
  const IColor color = active ? mColors.highlightedText : usable ? mColors.text : mColors.disabledText;
  DrawMenuItem(g, item.GetIsTitle() ? Text().WithFont(kBoldFont) : Text(), color, item, cell.rect);
}

void IPopupMenuControl::Draw(IGraphics& g) {
  for (size_t p = 0; p < mPanels.size(); ++p) {
    const MenuPanel& panel = mPanels[p];
    DrawCard(g, panel.rect, mColors.panel);
    // A panel that was moved above or beside the anchor gets no tip. The tip keeps 14 units from
    // the panel's sides, clear of the corners.
    if (p == 0 && mLayout.callOut && panel.rect.T >= mAnchor.B) {
      const float x = std::clamp(mAnchor.MidX(), panel.rect.L + 14, panel.rect.R - 14), y = panel.rect.T + 1;
      g.FillTriangle(mColors.panel, x - 7, y, x, y - 7, x + 7, y);
    }
    g.PathClipRegion(panel.rect.Inset(0, 3));
    for (const MenuPanel::Cell& cell : panel.cells) {
      const IPopupMenu::Item* item = panel.menu->GetItem(cell.item);
      // Arrows have no item and, like fixed cells in a scrolling panel, wait for the second pass.
      if (!item || (panel.Scrolls() && cell.item < panel.Fixed())) continue;
      DrawCell(g, panel, cell, *item);
    }
    // What stands still covers what scrolls.
    for (const MenuPanel::Cell& cell : panel.cells) {
      const bool isArrow = cell.arrow != MenuPanel::EArrow::None;
      if (!isArrow && !(panel.Scrolls() && cell.item < panel.Fixed())) continue;
      // Opaque whatever the panel's own colour, or the row scrolling underneath would show
      // through.
      g.FillRect(mColors.panel.WithAlpha(255), cell.rect);
      if (const IPopupMenu::Item* item = panel.menu->GetItem(cell.item)) DrawCell(g, panel, cell, *item);
      if (!isArrow) continue;
      // The sign of `up` turns the triangle: with 3 the base lies below the middle and the tip
      // above, with -3 the other way round.
      const float x = cell.rect.MidX(), y = cell.rect.MidY(),
                  up = cell.arrow == MenuPanel::EArrow::Up ? 3 : -3;
      const bool rests = static_cast<int>(p) == mActive && mScrollArrow == (up > 0 ? -1 : 1);
      g.FillTriangle(rests ? mColors.highlightedText : mColors.disabledText, x - 6, y + up, x + 6, y + up, x,
                     y - up);
    }
    g.PathClipRegion();
    panel.scroll.DrawThumbs(g);
  }
}

}  // namespace iplug::igraphics
