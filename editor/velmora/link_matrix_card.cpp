/*
 * Makes the card of the link matrix from the host, macros and effects that the services provide.
 */
#include "editor/routing/link_matrix_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeLinkMatrixCard(const CardMaking& making) {
  const Services& services = making.services;
  return {new LinkMatrixOverlay(services.host, services.macros, services.effects)};
}

}  // namespace editor
