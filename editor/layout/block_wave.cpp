#include "editor/layout/tables.h"

namespace editor {

std::span<const Row> BlockWaveRows() {
  return {};
}

}  // namespace editor
