#pragma once

#include <span>

#include "instrument/effects/chain/fx_stages.h"

// What the hand makes of the order of the pedals. Places are counted as they are seen: with all that moves
// still where it was. All results are clean.

struct FXPlace {
  int stage = -1;  // -1: nowhere
  int row = -1;    // among those side by side; -1: alone, before that stage

  bool IsSomewhere() const { return stage >= 0; }
  bool IsNewStage() const { return stage >= 0 && row < 0; }
  bool operator==(const FXPlace&) const = default;
};

FXPlace FindFXPedal(const FXStages& stages, int slot);
FXStages WithoutFXPedal(FXStages stages, int slot);
// One that is in the chain moves. A stage or row that doesn't exist means the end.
FXStages WithFXPedal(FXStages stages, int slot, const FXPlace& to);
// A whole stage moves before another one, or its pedals join those of another one.
FXStages WithFXStageBefore(FXStages stages, int from, int before);
FXStages WithFXStagesMerged(FXStages stages, int from, int into);

// What can still be added: of each kind the first one that is free, in the order in which the slots are
// given.
std::vector<int> FreeFXPedals(const FXStages& stages, std::span<const int> slots);
