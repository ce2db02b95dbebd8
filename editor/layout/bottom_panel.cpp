#include "editor/keys/bottom_keyboard.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"

namespace editor {
namespace {

enum Rows { kGround, kKeyboard };

Row Keyboard() {
  return {[](const Making& m) -> IControl* { return new BottomKeyboard(m.services.keys, m.box); },
          {0, 0, 100, 100}};
}

void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  const IRECT area = window.Bounds().FromBottom(window.BottomHeight());
  places[kGround].box = area;
  places[kKeyboard].box = {area.L + 5, area.T + 5, area.R - 5, area.B - 5};
  places[kKeyboard].shown = !window.bottomCollapsed;
}

}  // namespace

PanelTable BottomPanelTable() {
  static const Row kRows[] = {Panel({0, 0, 0, 130}, look::kPanel), Keyboard()};
  return {kRows, Arrange};
}

}  // namespace editor
