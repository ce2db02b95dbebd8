#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "instrument/effects/slots.h"
#include "pedals/board.h"

namespace editor {
namespace {

// On the shelf the echoes come first, since they are wanted most, and volume pedals last.
std::vector<int> ShelfOrder() {
  std::vector<int> slots;
  for (const int kind : {8, 9, 0, 1, 2, 3, 4, 5, 6, 7}) {
    slots.push_back(kind);
    for (int copy = 0; copy < kFXCopies; ++copy) slots.push_back(kFirstCopySlot + copy * kFXKinds + kind);
  }
  for (int slot = kFirstVolumeSlot; slot < kFirstCopySlot; ++slot) slots.push_back(slot);
  return slots;
}

}  // namespace

MadeCard MakePedalsCard(const CardMaking& making) {
  const Services& services = making.services;
  return {new pedals::FXOverlay(services.host, services.effects, {.slots = ShelfOrder()})};
}

}  // namespace editor
