/*
 * Copies slots into a new list, with one `seen` table across all stages.
 */
#include "instrument/effects/chain/fx_stages.h"

#include "instrument/effects/slots.h"

FXStages CleanFXStages(const FXStages& stages) {
  FXStages clean;
  bool seen[kFXSlots] = {};
  for (const std::vector<int>& stage : stages) {
    std::vector<int> kept;
    for (const int slot : stage) {
      // IsFXSlot comes first: other numbers must not index `seen`.
      if (!IsFXSlot(slot) || seen[slot]) continue;
      seen[slot] = true;
      kept.push_back(slot);
    }
    if (!kept.empty()) clean.push_back(std::move(kept));
  }
  return clean;
}
