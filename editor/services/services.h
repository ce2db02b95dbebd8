#pragma once

#include "controls/host.h"
#include "controls/preset_host.h"
#include "editor/services/block_services.h"
#include "editor/services/history_services.h"
#include "editor/services/key_services.h"
#include "editor/services/macro_services.h"
#include "editor/services/notices.h"
#include "editor/services/wave_services.h"
#include "editor/services/window_services.h"

namespace editor {

using namespace controls;

// What the window's controls ask of the instrument, one small interface for each subject. A control takes
// those that it needs, so a test fakes no more than that. editor/velmora has the real ones.
struct Services {
  Host& host;
  BlockServices& blocks;
  WaveServices& waves;
  KeyServices& keys;
  HistoryServices& history;
  PresetHost& presets;
  Notices& notices;
  WindowServices& window;
  MacroServices& macros;
};

}  // namespace editor
