/*
 * Lays out a row or grid of pills, with the button for the link matrix behind them. OnAttached()
 * builds every part once, in the order of the bits in mMissing; after that, parts are only shown,
 * hidden and placed. List() has to come before the layout, which takes its count from those bits.
 */
#include "editor/cards/performance_overlay.h"

#include <algorithm>
#include <bit>

#include "controls/button.h"
#include "controls/links/source_controls.h"
#include "editor/services/tags.h"

namespace editor {
namespace {

constexpr float kPillHeight = 19, kWidestButton = 105, kLeastPill = 60;

struct Grid {
  int columns = 1, rows = 1;
};

// As few rows as the window's width allows.
Grid GridFor(float width, int count) {
  // Indexed by the count, each entry is the width from which one row is enough. Five things need
  // 600; at 500 they get three columns and two rows. Six at 300 get two columns and three rows.
  constexpr float kOneRow[] = {0, 0, 320, 320, 480, 600, 680, 780, 880, 880};
  const int known = std::min(count, 9);
  if (width >= kOneRow[known]) return {std::max(count, 1), 1};
  if (count <= 3) return {1, count};
  if (count == 4) return {2, 2};
  const float twoRows = count == 5 ? 0 : count == 6 ? 360 : 460;
  if (width >= twoRows) return {(count + 1) / 2, 2};
  return {count == 6 ? 2 : 3, 3};
}

}  // namespace

float PerformanceOverlay::HeightFor(float width, int count) {
  constexpr float kHeights[] = {38, 64, 94};
  return count == 0 ? 0 : kHeights[std::min(GridFor(width, count).rows, 3) - 1];
}

std::string PerformanceOverlay::HintAt(float x, float y) const {
  return CloseBox().Contains(x, y) ? "Hide Links: Close this strip."
                                   : "Performance Links: What you play, as sources of modulation.";
}

void PerformanceOverlay::OnAttached() {
  for (const Pill& pill : mPills) {
    mParts.push_back(
        Add(new PerformanceSourceControl(mHost, {}, pill.caption, LinkSource::Performance(pill.source)),
            pill.tag));
  }
  mParts.push_back(Add(new ActionButton(mHost, {}, "LINK MATRIX", mOpenLinks), Tag::kOpenLinks));
}

void PerformanceOverlay::Hide(bool hide) {
  StripCard::Hide(hide);
  // Bit i stands for part i, so the two orders have to stay the same.
  for (size_t i = 0; i < mParts.size(); ++i) mParts[i]->Hide(hide || !(mMissing >> i & 1));
}

void PerformanceOverlay::OnResize() {
  const Grid grid = GridFor(mRECT.W(), std::popcount(mMissing));
  int next = 0;
  for (size_t i = 0; i < mParts.size(); ++i) {
    const bool shown = mMissing >> i & 1;
    mParts[i]->Hide(IsHidden() || !shown);
    // Hidden parts use up no cell, so the shown ones close ranks.
    if (!shown) continue;
    const IRECT cell = Cell(next, grid.columns, grid.rows);
    // The last cell of the first row leaves room for the cross: a cell 120 wide gives 92 instead
    // of 112, moved 10 to the left.
    const bool isBesideCross = next++ == grid.columns - 1 && grid.columns > 1;
    const float most = i < mPills.size() ? mPills[i].width : kWidestButton;
    const float width = std::min(std::max(cell.W() - (isBesideCross ? 28 : 8), kLeastPill), most);
    mParts[i]->Place(IRECT::Around(cell.MidX() - (isBesideCross ? 10 : 0), cell.MidY(), width, kPillHeight));
  }
}

}  // namespace editor
