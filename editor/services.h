#pragma once

#include "blocks/layout/row.h"
#include "blocks/services/services.h"
#include "controls/macro_services.h"
#include "controls/preset_host.h"
#include "editor/services/history_services.h"
#include "editor/services/key_services.h"
#include "editor/services/window_services.h"
#include "editor/velmora/notices.h"
#include "pedals/pedal_services.h"

class AnnouncerManager;

namespace editor {

using namespace blocks;

// What the window's controls ask of the instrument beyond their blocks. editor/velmora has the real ones.
struct Services : blocks::Services {
  KeyServices& keys;
  HistoryServices& history;
  PresetHost& presets;
  Notices& notices;
  WindowServices& window;
  MacroServices& macros;
  AnnouncerManager& news;
  pedals::PedalServices& effects;
};

// For rows of the panels.
inline const Services& All(const Making& making) {
  return static_cast<const Services&>(making.services);
}

}  // namespace editor
