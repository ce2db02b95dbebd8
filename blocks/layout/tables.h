#pragma once

#include <span>

#include "blocks/layout/row.h"

namespace blocks {

// The canvas: eight blocks side by side, each a column of sections

inline constexpr float kFirstBlock = 20, kBlockPitch = 540, kBlockWidth = 520;
inline constexpr float kCanvasTop = 130;   // the height that the rows call the top of the canvas
inline constexpr float kBelowBlocks = 82;  // so that the last row scrolls clear of the floating buttons
inline constexpr int kSections = 5;

// What a table's rows stand in. A group is block * kSections + section.
struct SectionTable {
  int section;
  std::span<const Row> rows;
};
// Each in its own file, in drawing order.
std::span<const Row> BlockHeaderRows();
std::span<const Row> BlockPageRows();
std::span<const Row> BlockWaveRows();
std::span<const Row> BlockMarkerRows();
std::span<const Row> BlockFaderRows();
std::span<const Row> BlockFilterRows();
std::span<const Row> BlockLfoRows();
std::span<const Row> BlockMidiRows();
std::span<const Row> BlockArpRows();
std::span<const SectionTable> BlockTables();
// On which page a block's parameter is found.
Page PageOf(int blockParam);

struct Section {
  const char* name;
  float top, bottom;
};
// Those that the blocks have.
std::span<const Section> Sections();

}  // namespace blocks
