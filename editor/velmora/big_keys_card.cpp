/*
 * Makes the touch keyboard's card from the host and keys of the services.
 */
#include "editor/cards/touch_keyboard.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeBigKeysCard(const CardMaking& making) {
  return {new MobilePianoRollOverlay(making.services.host, making.services.keys)};
}

}  // namespace editor
