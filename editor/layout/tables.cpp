#include "editor/layout/tables.h"

namespace editor {

std::span<const SectionTable> BlockTables() {
  static const SectionTable kTables[] = {
      {0, BlockHeaderRows()}, {0, BlockPageRows()}, {0, BlockWaveRows()}, {1, BlockFilterRows()}};
  return kTables;
}

std::span<const Section> Sections() {
  static constexpr Section kRows[] = {{"OSC", 150, 677}, {"VCF", 677, 943}};
  return kRows;
}

}  // namespace editor
