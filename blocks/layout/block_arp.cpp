/*
 * Describes the arpeggiator section of a block as a table of rows, from which the controls are
 * made later. A row holds a function that makes one control, with its box, parameter, caption and
 * option, while the block and the services come from the Making at the time of the call, so the
 * table names no block. Rows are listed from the bottom up: the ground first, the veil and the
 * paste mark last.
 */
#include "blocks/arp/arp_links.h"
#include "blocks/arp/step_grid.h"
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "controls/links/source_controls.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

// The lambda captures nothing, so it knows T from the template and the rest from m; T needs a
// constructor that takes services, box and block.
template <class T>
Row OfBlock(const IRECT& box) {
  return {[](const Making& m) -> IControl* { return new T(m.services, m.box, m.block); }, box};
}

// What the playing step says, as a source of modulation.
Row Source(int lane, const char* caption, float left, float width) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PerformanceSourceControl(m.services.host, m.box, m.row.caption,
                                                      LinkSource::Arp(m.block, m.row.option));
                },
                IRECT::Sized(left, 1328.5f, width, 19), -1, caption};
  // The lane travels as the row's option, as the lambda can't capture it: lane 2 comes back as
  // m.row.option 2, and its tag is kStepLink + 2.
  return row.Option(lane).Tagged(BlockTag::kStepLink + lane, 4);
}

}  // namespace

std::span<const Row> BlockArpRows() {
  using P = BlockParam;
  using T = BlockTag;
  constexpr IRECT kSection{0, 1323, 520, 1717};
  constexpr float kX[] = {23, 127, 231, 335};  // columns of knobs
  constexpr float kTop = 1363, kRandom = 1606;
  // Made once, on the first call, and kept, since the returned span only points at it. The four
  // random knobs count up from kArpRandom, so those parameters must stay next to each other in
  // BlockParam.
  static const Row kRows[] = {
      Ground(kSection),
      Panel({0, 1323, 520, 1353}, kSectionColors[4]),
      Title("ARP / SEQ {}", {5, 1328, 95, 1348}),
      Copy(CopiedSection::kArpeggiator, 105, 1329).Tagged(T::kCopyArp),
      Source(0, "Length", 131, 74),
      Source(1, "Note", 211, 60),
      Source(2, "Velocity", 277, 78),
      Source(3, "Step", 361, 62).Extra(),
      Toggle(P::kArpOn, "Off|On", {448, 1326, 500, 1350}),
      Knob(P::kArpRate, "Rate", kX[0], kTop, kViolet),
      Knob(P::kArpSteps, "Steps", kX[1], kTop, kViolet),
      Knob(P::kArpSwing, "Swing", kX[2], kTop, kViolet),
      Knob(P::kArpType, "Type", kX[3], kTop, kViolet),
      Toggle(P::kArpSync, "Hz|Sync", {437, 1368, 499, 1396}),
      Cycle(P::kArpRetrig, "Transpt|StepRes|KeyRes", {437, 1399, 499, 1427}),
      Toggle(P::kArpKeyStart, "KeySt", {437, 1430, 499, 1458}),
      OfBlock<ArpGridControl>({5, 1474, 515, 1604}),
      Knob(P::kArpRandom, "Rnd Spd", kX[0], kRandom, kViolet),
      Knob(P::kArpRandom + 1, "Rnd Note", kX[1], kRandom, kViolet),
      Knob(P::kArpRandom + 2, "Rnd Len", kX[2], kRandom, kViolet),
      Knob(P::kArpRandom + 3, "Rnd Vel", kX[3], kRandom, kViolet),
      OfBlock<ArpLinkMatrixControl>({419, 1608, 515, 1711}).Tagged(T::kArpLink).Extra(),
      Veil(kSection),
      PasteMark(kSection, CopiedSection::kArpeggiator),
  };
  return kRows;
}

}  // namespace blocks
