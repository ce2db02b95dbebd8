/*
 * Makes the cards for macros, performance sources and wheel settings from the shared services.
 */
#include "controls/cards/macro_overlay.h"
#include "editor/cards/performance_overlay.h"
#include "editor/cards/wheel_settings.h"
#include "editor/keys/source_pills.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

// Cards that repeat what the panels have no room for.
namespace editor {

MadeCard MakeMacrosCard(const CardMaking& making) {
  return {new MacroOverlay(making.services.host, making.services.macros)};
}

MadeCard MakePerformanceCard(const CardMaking& making) {
  std::vector<PerformanceOverlay::Pill> pills;
  // The number after the source counts up from 3950 by the pills already in the list: the first
  // gets 3950, the second 3951.
  for (const SourcePill& pill : kSourcePills)
    pills.push_back({pill.caption, pill.source, 3950 + static_cast<int>(pills.size()), pill.width});
  // Taken out by itself, so that the callback refers to the card stack and not to making.
  CardStack& cards = making.services.cards;
  return {new PerformanceOverlay(making.services.host, std::move(pills), [&cards] {
    cards.Close(CardId::kPerformance);
    cards.Open(CardId::kLinks);
  })};
}

MadeCard MakeWheelsCard(const CardMaking& making) {
  return {new WheelSettingsOverlay(making.services.host)};
}

}  // namespace editor
