/*
 * Works out how much height the panels take and what is left for the canvas and the menus, and
 * turns a table's rows into places.
 */
#include "editor/layout/window_places.h"

namespace editor {

float WindowState::TopHeight() const {
  // A scale near zero counts as 1, so nothing is divided by it. At scale 2 the compact panel is 29
  // high.
  const float unit = scale > 0.01f ? 1 / scale : 1;  // small panels keep their size in pixels
  const float panel = top == TopPanel::kFull ? 130 : top == TopPanel::kCompact ? 58 * unit : 28 * unit;
  return std::max(panel, cardBottom);
}

float WindowState::BottomHeight() const {
  return (IsNarrow() ? 26.f : 0.f) + (bottomCollapsed ? 30.f : 130.f) + std::max(stripHeight, 0.f);
}

IRECT WindowState::Canvas() const {
  const float topHeight = TopHeight();
  return {0, topHeight, width, std::max(height - BottomHeight(), topHeight + 1)};
}

IRECT WindowState::Menus() const {
  const float top = TopHeight() + 2;
  return {8, top, width - 8, std::max(height - BottomHeight(), top + 50)};
}

std::vector<Place> PlaceRows(const PanelTable& panel, const WindowState& window) {
  std::vector<Place> places;
  // Starts from the table's boxes, because an arrange function may build on their widths, and a
  // table without one uses them unchanged.
  for (const Row& row : panel.rows) places.push_back({row.box});
  if (panel.arrange) panel.arrange(window, panel.rows, places);
  return places;
}

}  // namespace editor
