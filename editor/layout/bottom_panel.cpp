#include "editor/layout/tables.h"

namespace editor {

PanelTable BottomPanelTable() {
  static const Row kRows[] = {Panel({0, 0, 0, 130}, look::kPanel)};
  return {kRows, [](const WindowState& window, std::span<const Row>, std::span<Place> places) {
            places[0].box = window.Bounds().FromBottom(window.BottomHeight());
          }};
}

}  // namespace editor
