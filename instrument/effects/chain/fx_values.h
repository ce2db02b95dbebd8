#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/registry.h"
#include "instrument/effects/slots.h"

// The effects' parameters as they are set, before any modulation, by slot and place in the registry's rows.
struct FXValues {
  double at[kFXSlots][FXBase::kMaxParams] = {};

  FXValues() {
    for (int slot = 0; slot < kFXSlots; ++slot)
      for (int i = 0; i < ParamCount(slot); ++i) at[slot][i] = Row(slot, i).defaultValue;
  }
  static int ParamCount(int slot) {
    const int kind = FXSlotKind(slot);
    return kind < 0 ? 0 : static_cast<int>(FXRegistry()[kind].params.size());
  }
  static const FXParamRow& Row(int slot, int param) { return FXRegistry()[FXSlotKind(slot)].params[param]; }

  // By the parameter's number in the instrument's list. Numbers that belong to no pedal are ignored, and so
  // are values that aren't finite.
  void Set(int number, double value) {
    const FXParamTarget target = FXTargetOfParam(number);
    if (target.slot >= 0 && value * 0 == 0) at[target.slot][target.param] = value;
  }
};
