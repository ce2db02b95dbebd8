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

// The curves come last: they cover all the others.
std::span<const Row> BlockWaveRows() {
  const Row menu{[](const Making& m) -> IControl* {
                   return new WaveformMenu(m.services.host, m.services.waves, m.services.samples, m.box,
                                           m.block);
                 },
                 kDisplay};
  static const Row kRows[] = {OnDisplay<WaveDisplay>(),
                              OnDisplay<PlayLines>(),
                              menu.On(Page::kOscillator),
                              Copy(CopiedSection::kWave, 484, 456).Tagged(1300).On(Page::kOscillator),
                              PasteMark(kDisplay, CopiedSection::kWave),
                              OnDisplay<CurveDisplay>()};
  return kRows;
}

}  // namespace blocks
