/*
 * Lists what frames a block, namely its panel, the header's ground and the title, as rows from
 * which the controls are made later.
 */
#include "editor/blocks/grounds.h"
#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"
#include "instrument/synth/block_params.h"

namespace editor {
namespace {

Row Ground(const IRECT& box, BlockGround::Part part) {
  // The lambda captures nothing, so the part travels as an int in the row's option and is cast
  // back when the control is made.
  return {[](const Making& m) -> Control* {
            const auto itsPart = static_cast<BlockGround::Part>(m.row.option);
            return new BlockGround(m.services.host, m.services.blocks, m.box, m.block, itsPart);
          },
          box,
          -1,
          "",
          COLOR_TRANSPARENT,
          Page::kAlways,
          -1,
          1,
          part};
}

}  // namespace

std::span<const Row> BlockHeaderRows() {
  static const Row kRows[] = {
      Ground({0, 150, 520, Sections().back().bottom}, BlockGround::kPanel),
      Ground({0, 150, 520, 210}, BlockGround::kHeader),
      Title("OSC{}", {5, 155, 45, 176}),
  };
  return kRows;
}

}  // namespace editor
