/*
 * Lists the rows around a block's wave: the display, a menu laid over the same box, the copy
 * button and the paste mark.
 */
#include "editor/layout/tables.h"
#include "editor/services/services.h"
#include "editor/waves/wave_display.h"
#include "editor/waves/wave_menu.h"

namespace editor {
namespace {

constexpr IRECT kDisplay{325, 451, 507, 555};

Row Display() {
  return {[](const Making& m) -> IControl* {
            return new WaveDisplay(m.services.host, m.services.waves, m.box, m.block);
          },
          kDisplay};
}

Row WaveMenu() {
  return {[](const Making& m) -> IControl* {
            return new WaveformMenu(m.services.host, m.services.waves, m.box, m.block);
          },
          kDisplay};
}

}  // namespace

std::span<const Row> BlockWaveRows() {
  // The menu and the copy button belong to the oscillator's page, while the display isn't tied to
  // it. Copy at 484, 456 lies in the display's upper right corner.
  static const Row kRows[] = {Display(), WaveMenu().On(Page::kOscillator),
                              Copy(CopiedSection::kWave, 484, 456).On(Page::kOscillator).Tagged(1300),
                              PasteMark(kDisplay, CopiedSection::kWave)};
  return kRows;
}

}  // namespace editor
