#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "instrument/synth/block_params.h"

namespace editor {

std::span<const Row> BlockHeaderRows() {
  static const Row kRows[] = {
      Panel({0, 150, 520, 943}, look::kPanel),
      Panel({0, 150, 520, 210}, kRed),
      Title("OSC{}", {5, 155, 45, 176}),
  };
  return kRows;
}

}  // namespace editor
