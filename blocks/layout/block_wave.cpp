#include "editor/layout/tables.h"
#include "editor/services/services.h"
#include "editor/waves/curve_display.h"
#include "editor/waves/wave_display.h"
#include "editor/waves/wave_menu.h"

namespace editor {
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
  static const Row kRows[] = {OnDisplay<WaveDisplay>(),
                              OnDisplay<PlayLines>(),
                              OnDisplay<WaveformMenu>().On(Page::kOscillator),
                              Copy(CopiedSection::kWave, 484, 456).Tagged(1300).On(Page::kOscillator),
                              PasteMark(kDisplay, CopiedSection::kWave),
                              OnDisplay<CurveDisplay>()};
  return kRows;
}

}  // namespace editor
