#pragma once

#include <span>
#include <vector>

#include "blocks/layout/row.h"
#include "editor/services/window_services.h"

namespace editor {

using namespace blocks;

// Everything that decides where things lie. Lengths are UI units.
struct WindowState {
  float width = 1740, height = 1154;
  float scale = 1;  // pixels per unit
  TopPanel top = TopPanel::kFull;
  bool bottomCollapsed = false;
  bool sectionZoomed = false;
  bool trackFocused = false;  // one block has the keys for itself
  float cardBottom = 0;       // of the macro card, while it is shown
  float stripHeight = 0;      // of the performance strip, likewise

  bool operator==(const WindowState&) const = default;

  bool IsNarrow() const { return width < 680; }
  IRECT Bounds() const { return {0, 0, width, height}; }
  float TopHeight() const;
  float BottomHeight() const;
  IRECT Canvas() const;  // between the panels, never without height
  IRECT Menus() const;   // where they may lie: keys can be played while one is open
};

struct Place {
  IRECT box;
  bool shown = true;
};

// A panel that stands still while the canvas scrolls.
struct PanelTable {
  std::span<const Row> rows;
  // Moves and hides what the rows' own boxes don't say. null: nothing.
  void (*arrange)(const WindowState& window, std::span<const Row> rows, std::span<Place> places) = nullptr;
};

// Where the panel's controls are, in the order of its rows. The same window always gives the same places.
std::vector<Place> PlaceRows(const PanelTable& panel, const WindowState& window);

// --- The panels around the canvas, in drawing order. Each in its own file.

PanelTable TopPanelTable();
PanelTable BottomPanelTable();
// The sources that the strip over the keys has no room for, bit by bit, and behind them "LINK MATRIX".
uint32_t MissingSources(const WindowState& window);
PanelTable FloatingTable();  // over the canvas' lower right corner

}  // namespace editor
