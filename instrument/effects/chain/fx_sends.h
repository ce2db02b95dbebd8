#pragma once

#include <cmath>

#include "instrument/effects/slots.h"

// How much of each block goes into each pedal, and whether the blocks share its effect or have one each.
// A block that goes into at least one pedal of the chain is heard through the chain alone.
struct FXSends {
  float gain[kFXSlots][kFXBlocks] = {};  // 0 to 1
  bool shared[kFXSlots];

  FXSends() {
    for (bool& each : shared) each = true;
    for (int slot = kFirstVolumeSlot; slot < kFirstCopySlot; ++slot)
      for (float& each : gain[slot]) each = 1;
  }

  // Volume pedals take every block, however little of it.
  bool Takes(int slot, int block) const { return IsVolumeSlot(slot) || gain[slot][block] > 0.001f; }

  // By the parameter's number in the instrument's list; others are ignored.
  void Set(int number, double value) {
    const FXSendTarget target = FXSendTargetOfParam(number);
    if (target.slot < 0 || !std::isfinite(value)) return;
    if (target.block < 0)
      shared[target.slot] = value >= 0.5;
    else
      gain[target.slot][target.block] = static_cast<float>(value);
  }
};
