/*
 * Describes the section that reroutes notes: a bar, a small keyboard and a tuning dial for each of
 * the twelve pitch classes. The fixed rows come first, then the dials from a loop, then the veil
 * and the paste mark, which have to lie on top.
 */
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "blocks/notes/note_map.h"
#include "controls/knob.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

constexpr IRECT kSection{0, 1211, 520, 1323}, kKeys{10, 1275, 510, 1317};

template <class T>
Row OfBlock(const IRECT& box) {
  return {[](const Making& m) -> IControl* { return new T(m.services, m.box, m.block); }, box};
}

// How far a pitch class lies beside its place, as a dial over its key.
Row Tuning(int pitchClass) {
  constexpr float kSide = 30, kTop = 1243;
  // MiddleOf counts in sevenths of the keys' width, 500 / 7 or about 71.4. A result of 0.5 would
  // put the middle at 10 + 35.7 = 45.7 and the dial's left edge 15 before it, at 30.7.
  const float x = kKeys.L + kKeys.W() / 7 * MiniKeyboardControl::MiddleOf(pitchClass);
  return {[](const Making& m) -> IControl* {
            return new ModulatableKnob(m.services.host, m.box, m.param, "", m.row.color);
          },
          IRECT::Sized(x - kSide / 2, kTop, kSide, kSide),
          BlockParam::kNoteTuning + pitchClass,
          "",
          {255, 60, 200, 160}};
}

}  // namespace

std::span<const Row> BlockMidiRows() {
  static const std::vector<Row> kRows = [] {
    std::vector<Row> rows{
        Ground(kSection),
        Panel({0, 1211, 520, 1241}, kSectionColors[3]),
        Title("MIDI Rerouting {}", {5, 1216, 132, 1236}),
        Copy(CopiedSection::kMidi, 140, 1217),
        OfBlock<MiniKeyboardControl>(kKeys).Tagged(BlockTag::kMiniKeys),
        OfBlock<NoteHighlightButton>({438, 1214, 520, 1238}).Tagged(BlockTag::kShowNotes).Extra(),
    };
    // Pitch classes 0 to 11 take twelve parameters in a row from kNoteTuning.
    for (int pitchClass = 0; pitchClass < 12; ++pitchClass) rows.push_back(Tuning(pitchClass));
    rows.push_back(Veil(kSection));
    rows.push_back(PasteMark(kSection, CopiedSection::kMidi));
    return rows;
  }();
  return kRows;
}

}  // namespace blocks
