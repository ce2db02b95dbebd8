#include "editor/layout/tables.h"

namespace editor {

PanelTable FloatingTable() {
  return {};
}

}  // namespace editor
