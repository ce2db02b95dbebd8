#include "blocks/layout/tables.h"
#include "blocks/services/services.h"
#include "blocks/waves/curve_display.h"
#include "blocks/waves/wave_display.h"
#include "blocks/waves/wave_menu.h"

namespace blocks {
namespace {

constexpr IRECT kDisplay{325, 451, 507, 555};

template <class T>
Row OnDisplay() {
  return {
      [](const Making& m) -> IControl* { return new T(m.services.host, m.services.waves, m.box, m.block); },
      kDisplay};
}

}  // namespace

Row WaveMenu(const IRECT& display) {
  return {[](const Making& m) -> IControl* {
            return new WaveformMenu(m.services, m.box, m.block, LfoOf(m.row.page));
          },
          display};
}

Row CurveOver(const IRECT& display) {
  return {[](const Making& m) -> IControl* {
            const int lfo = LfoOf(m.row.page);
            return new CurveDisplay(m.services.host, m.services.waves, m.box, m.block,
                                    lfo < 0 ? WaveServices::kOscillator : lfo);
          },
          display};
}

// The curves come last: they cover all the others.
std::span<const Row> BlockWaveRows() {
  static const Row kRows[] = {OnDisplay<WaveDisplay>(),
                              OnDisplay<PlayLines>(),
                              WaveMenu(kDisplay),
                              Copy(CopiedSection::kWave, 484, 456).Tagged(1300).On(Page::kOscillator),
                              PasteMark(kDisplay, CopiedSection::kWave),
                              CurveOver(kDisplay)};
  return kRows;
}

}  // namespace blocks
