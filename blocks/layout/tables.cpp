/*
 * Puts the rows of a block's sections into one list, in drawing order, and derives from it on
 * which page a parameter lies. PageOf walks that list once, on its first call, and answers from a
 * table after that.
 */
#include "blocks/layout/tables.h"

#include "instrument/numbers/block_params.h"

namespace blocks {

namespace {

// Over all of the oscillator's tables.
std::span<const Row> OverOscillator() {
  constexpr IRECT kBody{0, 210, 520, 677};
  static const Row kRows[] = {Veil(kBody), PasteMark(kBody, CopiedSection::kOscillator)};
  return kRows;
}

}  // namespace

std::span<const SectionTable> BlockTables() {
  // The numbers are places in Sections(): 1 is VCF, 4 is ARP. The oscillator's veil stands fourth,
  // so markers and faders are drawn over it.
  static const SectionTable kTables[] = {
      {0, BlockHeaderRows()}, {0, BlockPageRows()},  {0, BlockWaveRows()},   {0, OverOscillator()},
      {0, BlockMarkerRows()}, {0, BlockFaderRows()}, {1, BlockFilterRows()}, {2, BlockLfoRows()},
      {3, BlockMidiRows()},   {4, BlockArpRows()}};
  return kTables;
}

Page PageOf(int blockParam) {
  static const std::array<Page, BlockParam::kEnd> kPages = [] {
    std::array<Page, BlockParam::kEnd> pages{};
    for (const SectionTable& table : BlockTables()) {
      for (const Row& row : table.rows) {
        // Where a parameter has rows on several pages, the last one counts.
        if (row.param >= 0 && row.page != Page::kAlways) pages[static_cast<size_t>(row.param)] = row.page;
      }
    }
    for (int lfo = 0; lfo < 4; ++lfo)
      pages[static_cast<size_t>(BlockParam::kLfoStartPhase + lfo)] = LfoPage(lfo);
    return pages;
  }();
  return blockParam >= 0 && blockParam < BlockParam::kEnd ? kPages[static_cast<size_t>(blockParam)]
                                                          : Page::kAlways;
}

std::span<const Section> Sections() {
  static constexpr Section kRows[] = {
      {"OSC", 150, 677}, {"VCF", 677, 943}, {"LFO", 943, 1211}, {"MIDI", 1211, 1323}, {"ARP", 1323, 1717}};
  return kRows;
}

}  // namespace blocks
