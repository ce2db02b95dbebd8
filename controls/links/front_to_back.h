#pragma once

#include "controls/card.h"

namespace controls {

// Calls take(control, isSeen) for all controls, from the front to the back, until it returns true;
// isSeen(place) tells whether the middle of a place on this control is in view.
template <class F>
void FromFrontToBack(IGraphics& graphics, F&& take) {
  std::vector<const Card*> cards;  // open ones, in front of what comes next
  for (int i = graphics.NControls() - 1; i >= 0; --i) {
    auto* control = graphics.GetControl(i)->As<Control>();
    if (!control) continue;
    const auto isSeen = [&](const IRECT& place) {
      const float x = place.MidX(), y = place.MidY();
      return !control->IsHidden() && !place.Empty() && control->IsHit(x, y) &&
             std::none_of(cards.begin(), cards.end(), [=](const Card* card) { return card->IsHit(x, y); });
    };
    if (take(*control, isSeen)) return;
    const auto* card = control->As<Card>();
    if (card && !card->IsHidden()) cards.push_back(card);
  }
}

}  // namespace controls
