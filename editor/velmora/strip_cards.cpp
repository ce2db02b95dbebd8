#include "editor/cards/wheel_settings.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

// Cards that repeat what the panels have no room for.
namespace editor {

MadeCard MakeWheelsCard(const CardMaking& making) {
  return {new WheelSettingsOverlay(making.services.host)};
}

}  // namespace editor
