/*
 * Builds the routing card from an oscillator part and a pedal part, added in that order, and gives
 * it a function that looks up the hint text of a parameter.
 */
#include "controls/cards/hint_texts.h"
#include "editor/hints.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeRoutingCard(const CardMaking& making) {
  auto* card = new RoutingMatrixOverlay(
      making.services.host, [](int param) { return controls::GetHintText(HelpTexts(), param, -1); });
  card->AddPart(std::make_unique<OscPart>(making.services));
  card->AddPart(std::make_unique<PedalPart>(making.services.effects));
  return {card};
}

}  // namespace editor
