/*
 * Joins the rows of a block into tables, each with the index of its section in Sections.
 */
#include "editor/layout/tables.h"

namespace editor {

namespace {

// Over all of the oscillator's tables.
std::span<const Row> OscillatorVeil() {
  // From the header's lower edge at 210 to the end of the first section at 677.
  static const Row kRows[] = {Veil({0, 210, 520, 677})};
  return kRows;
}

}  // namespace

std::span<const SectionTable> BlockTables() {
  static const SectionTable kTables[] = {{0, BlockHeaderRows()},
                                         {0, BlockPageRows()},
                                         {0, BlockWaveRows()},
                                         {0, OscillatorVeil()},
                                         {1, BlockFilterRows()}};
  return kTables;
}

std::span<const Section> Sections() {
  // The second section starts where the first ends, and the block's ground reaches down to the
  // last bottom.
  static constexpr Section kRows[] = {{"OSC", 150, 677}, {"VCF", 677, 943}};
  return kRows;
}

}  // namespace editor
