/*
 * Turns a pedal's slot and parameter into a number in the instrument's list, and back. Both
 * directions walk the registry's parameter counts in the same order, so they have to change
 * together.
 */
#include "instrument/effects/slots.h"

#include "instrument/effects/registry.h"

int GetFXEffectParamStart(int kind) {
  int start = kFirstFXParam;
  for (int k = 0; k < kind && k < kFXKinds; ++k) start += static_cast<int>(FXRegistry()[k].params.size());
  return start;
}

int FXParamNumber(int slot, int param) {
  const int kind = FXSlotKind(slot);
  if (kind < 0 || param < 0 || param >= static_cast<int>(FXRegistry()[kind].params.size())) return -1;
  const int first = GetFXEffectParamStart(kind) + param;
  if (slot < kFirstCopySlot) return first;
  // Slot 31 lies 13 behind slot 18, which makes it copy 1 of kind 3.
  const int copy = (slot - kFirstCopySlot) / kFXKinds;
  return first - kFirstFXParam + kFirstFXCopyParam + copy * kFXParamsPerCopy;
}

FXParamTarget FXTargetOfParam(int number) {
  int slot = 0;
  int param = number - kFirstFXParam;
  if (number >= kFirstFXCopyParam) {
    param = number - kFirstFXCopyParam;
    // The division comes first: whole copies passed, ten slots each.
    slot = kFirstCopySlot + param / kFXParamsPerCopy * kFXKinds;
    if (slot >= kFXSlots) return {};
    param %= kFXParamsPerCopy;
  }
  if (param < 0) return {};
  for (const FXKind& kind : FXRegistry()) {
    const int count = static_cast<int>(kind.params.size());
    if (param < count) return {slot, param};
    param -= count;
    ++slot;
  }
  return {};
}
