#include "editor/layout/tables.h"
#include "instrument/synth/block_params.h"

namespace editor {

std::span<const Row> BlockWaveRows() {
  static const Row kRows[] = {Menu(BlockParam::kWaveform, {325, 531, 507, 555})};
  return kRows;
}

}  // namespace editor
