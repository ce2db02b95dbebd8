/*
 * Describes a block's filter section as one table of rows, listed in the order they lie on each
 * other: ground and bar below, the controls over them, veil and paste mark on top.
 */
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "instrument/numbers/block_params.h"

namespace blocks {

std::span<const Row> BlockFilterRows() {
  using P = BlockParam;
  using T = BlockTag;
  constexpr IRECT kSection{0, 677, 520, 943};
  // The four Choice rows share one parameter and differ by the value they set, which is also added
  // to the tag: "DIODE" stands for value 1 and is tagged kFilterStyle + 1. A new order of the
  // styles has to change captions, values and tags together.
  static const Row kRows[] = {
      Ground(kSection),
      Panel({0, 677, 520, 707}, kBlue),
      Title("VCF{}", {5, 682, 47, 702}),
      Copy(CopiedSection::kFilter, 50, 683).Tagged(T::kCopyFilter),
      Choice(P::kFilterStyle, 0, "LDDR", {225, 680, 295, 704}).Tagged(T::kFilterStyle, 4),
      Choice(P::kFilterStyle, 1, "DIODE", {300, 680, 370, 704}).Tagged(T::kFilterStyle + 1, 4),
      Choice(P::kFilterStyle, 2, "SVAR", {375, 680, 445, 704}).Tagged(T::kFilterStyle + 2, 4),
      Choice(P::kFilterStyle, 3, "90DEG", {450, 680, 516, 704}).Tagged(T::kFilterStyle + 3, 4),
      Knob(P::kFilterType, "Type", 23, 717, kBlue),
      Knob(P::kCutoff, "Cut", 127, 717, kBlue),
      Knob(P::kResonance, "Reso", 231, 717, kBlue),
      Knob(P::kFilterVelocity, "Vel", 335, 717, kViolet),
      Knob(P::kFilterKeyTrack, "Keyt", 439, 717, kViolet),
      Knob(P::kFilterEnvAmount, "Env", 23, 830, kBlue),
      Knob(P::kFilterAttack, "A", 127, 830, kBlue),
      Knob(P::kFilterDecay, "D", 231, 830, kBlue),
      Knob(P::kFilterSustain, "S", 335, 830, kBlue),
      Knob(P::kFilterRelease, "R", 439, 830, kBlue),
      Veil(kSection),
      PasteMark(kSection, CopiedSection::kFilter),
  };
  return kRows;
}

}  // namespace blocks
