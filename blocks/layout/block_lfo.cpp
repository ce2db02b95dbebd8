/*
 * Describes the LFO section of a block: a bar with tabs, and below it four pages of the same
 * controls, one for each LFO. AddLfo writes the rows of one page and marks them with that LFO's
 * page; when a control is made, LfoOf turns the page back into the number. The veil and the paste
 * mark are added after the pages, so they lie over them.
 */
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "blocks/lfo/lfo_display.h"
#include "blocks/lfo/lfo_switches.h"
#include "blocks/lfo/lfo_tabs.h"
#include "blocks/services/services.h"
#include "blocks/waves/sample_marks.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;
using T = BlockTag;

constexpr IRECT kSection{0, 943, 520, 1211}, kBar{0, 943, 520, 973};
constexpr IRECT kDisplay{325, 983, 507, 1087};
constexpr float kX[] = {23, 127, 231, 335, 439};  // columns of knobs
constexpr float kTop = 983, kEnvelope = 1096;

// A control that wants to know which of the four it belongs to.
template <class T>
Row OfLfo(const IRECT& box) {
  return {[](const Making& m) -> IControl* { return new T(m.services, m.box, m.block, LfoOf(m.row.page)); },
          box};
}

// P::Lfo finds most parameters from the LFO and an id, but the hold switches count up from
// kLfoHold: LFO 2 uses kLfoHold + 2.
void AddLfo(std::vector<Row>& rows, int lfo) {
  const auto param = [lfo](P::LfoId id) { return P::Lfo(lfo, id); };
  // The badges count from the right edge of kDisplay: the copy button at 484, 988 holds place 0,
  // and Mirror, NoiseSeed and Pencil the next three. Of the rows on the display the curve comes
  // last, over the others.
  const Row page[] = {
      Knob(param(P::kLfoGain), "Gain", kX[0], kTop, kOrange),
      Knob(param(P::kLfoRate), "Rate", kX[1], kTop, kOrange),
      OfLfo<LfoSyncSwitch>({229, 983, 311, 1011}).Tagged(T::kLfoSync + lfo, 4),
      Cycle(param(P::kLfoRetrig), "Retrig|Retrig|P.Rate", {229, 1016, 291, 1044}),
      Toggle(P::kLfoHold + lfo, "Hold", {229, 1049, 291, 1077}),
      OfLfo<LfoDisplay>(kDisplay),
      OfLfo<LfoPlayLine>(kDisplay),
      WaveMenu(kDisplay),
      Copy(CopiedSection::kWave, 484, 988).Tagged(T::kCopyLfoWave + lfo, 4),
      Mirror(kDisplay, 1).Tagged(T::kMirrorLfoWave + lfo, 4).Extra(),
      NoiseSeed(kDisplay, 2).Tagged(T::kLfoNoiseSeed + lfo, 4).Extra(),
      Pencil(kDisplay, 3, false).Tagged(T::kEditLfoWave + lfo, 4).Extra(),
      Marker(kDisplay, SampleMarks::kBegin),
      CurveOver(kDisplay),
      Knob(param(P::kLfoEnvAmount), "Env", kX[0], kEnvelope, kBlue),
      Knob(param(P::kLfoAttack), "A", kX[1], kEnvelope, kRed),
      Knob(param(P::kLfoDecay), "D", kX[2], kEnvelope, kRed),
      Knob(param(P::kLfoSustain), "S", kX[3], kEnvelope, kRed),
      Knob(param(P::kLfoRelease), "R", kX[4], kEnvelope, kRed),
  };
  // On gives the row its page; without that, LfoOf couldn't tell which LFO the control belongs to.
  for (const Row& row : page) rows.push_back(row.On(LfoPage(lfo)));
}

template <class T>
Row OfBlock(const IRECT& box) {
  return {
      [](const Making& m) -> IControl* { return new T(m.services.host, m.services.blocks, m.box, m.block); },
      box};
}

}  // namespace

std::span<const Row> BlockLfoRows() {
  static const std::vector<Row> kRows = [] {
    std::vector<Row> rows{
        OfBlock<LFOContainer>({0, 973, 520, 1211}),
        Panel(kBar, kSectionColors[2]),
        Title("LFO{}", {5, 948, 47, 968}),
        Copy(CopiedSection::kLfo, 49, 949).Tagged(T::kCopyLfo),
        OfBlock<LFOTabSelector>({90, 943, 520, 973}).Tagged(T::kLfoTabs),
    };
    for (int lfo = 0; lfo < 4; ++lfo) AddLfo(rows, lfo);
    rows.push_back(Veil(kSection));
    rows.push_back(PasteMark(kSection, CopiedSection::kLfo));
    return rows;
  }();
  return kRows;
}

}  // namespace blocks
