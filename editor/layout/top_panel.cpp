#include "editor/layout/tables.h"

namespace editor {

PanelTable TopPanelTable() {
  static const Row kRows[] = {Panel({0, 0, 0, 130}, look::kPanel)};
  return {kRows, [](const WindowState& window, std::span<const Row>, std::span<Place> places) {
            places[0].box = {0, 0, window.width, window.TopHeight()};
          }};
}

}  // namespace editor
