#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"

namespace blocks {

std::span<const Row> BlockMidiRows() {
  constexpr IRECT kSection{0, 1211, 520, 1323};
  static const Row kRows[] = {
      Ground(kSection),
      Panel({0, 1211, 520, 1241}, kSectionColors[3]),
      Title("MIDI Rerouting {}", {5, 1216, 132, 1236}),
      Copy(CopiedSection::kMidi, 140, 1217),
      Veil(kSection),
      PasteMark(kSection, CopiedSection::kMidi),
  };
  return kRows;
}

}  // namespace blocks
