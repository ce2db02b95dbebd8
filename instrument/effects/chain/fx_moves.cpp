/*
 * Each edit works on its own copy of the stages and hands it to CleanFXStages last. Until then a
 * pedal that leaves is overwritten rather than erased, and a stage that moves is emptied rather
 * than removed. So the places the caller counted stay valid through the whole edit.
 */
#include "instrument/effects/chain/fx_moves.h"

#include <algorithm>
#include <utility>

#include "instrument/effects/slots.h"

namespace {

constexpr int kLeft = -1;  // keeps the place of a pedal that has gone until CleanFXStages

void Leave(FXStages& stages, int slot) {
  for (std::vector<int>& stage : stages) std::replace(stage.begin(), stage.end(), slot, kLeft);
}

auto At(std::vector<int>& stage, int row) {
  return stage.begin() + std::clamp<ptrdiff_t>(row, 0, std::ssize(stage));
}

bool HasStage(const FXStages& stages, int stage) {
  return stage >= 0 && stage < std::ssize(stages);
}

void InsertStage(FXStages& stages, int before, std::vector<int> stage) {
  stages.insert(stages.begin() + std::clamp<ptrdiff_t>(before, 0, std::ssize(stages)), std::move(stage));
}

}  // namespace

FXPlace FindFXPedal(const FXStages& stages, int slot) {
  for (size_t i = 0; i < stages.size(); ++i) {
    const auto at = std::find(stages[i].begin(), stages[i].end(), slot);
    if (at != stages[i].end()) return {static_cast<int>(i), static_cast<int>(at - stages[i].begin())};
  }
  return {};
}

FXStages WithoutFXPedal(FXStages stages, int slot) {
  Leave(stages, slot);
  return CleanFXStages(stages);
}

// Moving 0 to stage 2, row 1 in {{0}, {1}, {7}} gives {{-1}, {1}, {7, 0}}, then {{1}, {7, 0}}.
FXStages WithFXPedal(FXStages stages, int slot, const FXPlace& to) {
  if (!to.IsSomewhere()) return CleanFXStages(stages);
  // Before the insertion, or the pedal would be wiped from its new place too.
  Leave(stages, slot);
  if (to.IsNewStage() || !HasStage(stages, to.stage)) {
    InsertStage(stages, to.stage, {slot});
  } else {
    std::vector<int>& stage = stages[static_cast<size_t>(to.stage)];
    stage.insert(At(stage, to.row), slot);
  }
  return CleanFXStages(stages);
}

// The emptied stage still counts for `before`: in {{0}, {1}, {7}}, 0 before 2 gives {{}, {1}, {0},
// {7}}.
FXStages WithFXStageBefore(FXStages stages, int from, int before) {
  if (HasStage(stages, from))
    InsertStage(stages, before, std::exchange(stages[static_cast<size_t>(from)], {}));
  return CleanFXStages(stages);
}

FXStages WithFXStagesMerged(FXStages stages, int from, int into) {
  if (from != into && HasStage(stages, from) && HasStage(stages, into)) {
    const std::vector<int> moved = std::exchange(stages[static_cast<size_t>(from)], {});
    std::vector<int>& others = stages[static_cast<size_t>(into)];
    others.insert(others.end(), moved.begin(), moved.end());
  }
  return CleanFXStages(stages);
}

std::vector<int> FreeFXPedals(const FXStages& stages, std::span<const int> slots) {
  std::vector<int> free;
  bool has[kFXKinds + 1] = {};
  for (const int slot : slots) {
    const int kind = FXSlotKind(slot);
    // Slots without a kind share the extra last entry, so one of them at most is offered.
    bool& offered = has[kind < 0 ? kFXKinds : kind];
    // A slot in use doesn't mark its kind, so a later one of that kind can still be offered.
    if (offered || FindFXPedal(stages, slot).IsSomewhere()) continue;
    offered = true;
    free.push_back(slot);
  }
  return free;
}
