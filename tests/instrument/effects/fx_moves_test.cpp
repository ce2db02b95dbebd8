/*
 * Checks the functions that rearrange a chain, given as stages that each hold a list of slots.
 * Small chains are built exhaustively, and each move is judged by comparing the pedal's neighbours
 * at the requested place in the old chain with those it has in the result. Stage moves, merges and
 * the choice of free pedals are checked against written-out examples.
 */
#include "instrument/effects/chain/fx_moves.h"

#include <gtest/gtest.h>

#include <numeric>

#include "instrument/effects/slots.h"

namespace {

// Every chain of up to four pedals, in every grouping.
std::vector<FXStages> SmallChains() {
  // Starts with the empty chain, so that adding the very first pedal is covered too.
  std::vector<FXStages> chains{{}};
  for (int count = 1; count <= 4; ++count) {
    // Each bit of cuts is one gap between neighbouring slots, and a set bit starts a new stage
    // there. For three pedals, cuts 2 gives {{0, 1}, {2}}.
    for (int cuts = 0; cuts < 1 << (count - 1); ++cuts) {
      FXStages stages{{0}};
      for (int slot = 1; slot < count; ++slot) {
        if (cuts >> (slot - 1) & 1) stages.emplace_back();
        stages.back().push_back(slot);
      }
      chains.push_back(stages);
    }
  }
  return chains;
}

std::vector<int> Sorted(const FXStages& stages) {
  std::vector<int> slots;
  for (const auto& stage : stages) slots.insert(slots.end(), stage.begin(), stage.end());
  std::sort(slots.begin(), slots.end());
  return slots;
}

// The neighbours that a pedal has once it lies in the place, as the picture shows them: itself left out.
struct Neighbours {
  std::vector<int> before, beside, after;
  bool operator==(const Neighbours&) const = default;
};
// Works for a place that is only asked for as well as for one that is taken. With a new stage, the
// stage now at that index counts as after and nothing is beside. The order within a stage is not
// told apart by row.
Neighbours Around(const FXStages& stages, int slot, const FXPlace& place) {
  Neighbours n;
  const auto add = [slot](std::vector<int>& list, const std::vector<int>& stage) {
    for (const int s : stage) {
      if (s != slot) list.push_back(s);
    }
  };
  for (int i = 0; i < std::ssize(stages); ++i) {
    const auto& stage = stages[static_cast<size_t>(i)];
    if (!place.IsNewStage() && i == place.stage) {
      add(n.beside, stage);
    } else {
      add(i < place.stage ? n.before : n.after, stage);
    }
  }
  return n;
}

TEST(PedalMoves, APedalLandsWhereItWasShownInEverySmallChain) {
  for (const FXStages& chain : SmallChains()) {
    for (int slot = 0; slot <= 4; ++slot) {  // one of them comes from outside
      for (int stage = 0; stage <= std::ssize(chain); ++stage) {
        // Row may equal the stage's size, which means behind its last pedal. Past the last stage
        // there is nothing to join, so only row -1 is tried.
        const int rows =
            stage < std::ssize(chain) ? static_cast<int>(chain[static_cast<size_t>(stage)].size()) : -1;
        for (int row = -1; row <= rows; ++row) {
          const FXPlace to{stage, row};
          const FXStages moved = WithFXPedal(chain, slot, to);
          const FXPlace at = FindFXPedal(moved, slot);
          ASSERT_TRUE(at.IsSomewhere());
          // Neighbours are compared because indices can shift: moving 0 in {{0}, {1}} to stage 1
          // empties its old stage, and it ends up in stage 0.
          EXPECT_EQ(Around(moved, slot, at), Around(chain, slot, to));
          std::vector<int> all = Sorted(chain);
          if (std::find(all.begin(), all.end(), slot) == all.end()) all.push_back(slot);
          std::sort(all.begin(), all.end());
          EXPECT_EQ(Sorted(moved), all);  // none lost, none twice
          const FXPlace own = FindFXPedal(chain, slot);
          // The gaps just before and just after the pedal are both where it already lies.
          const bool stays = row >= 0 && stage == own.stage && (row == own.row || row == own.row + 1);
          if (stays) {
            EXPECT_EQ(moved, chain);
          }
        }
      }
      EXPECT_FALSE(FindFXPedal(WithoutFXPedal(chain, slot), slot).IsSomewhere());
      EXPECT_EQ(WithFXPedal(chain, slot, {}), chain);  // nowhere: nothing
    }
  }
}

TEST(PedalMoves, StagesMoveAndMergeWhole) {
  const FXStages abc = {{0}, {1, 2}, {3}};
  // The target index counts in the chain before the move, and 3, the number of stages, means the
  // end.
  EXPECT_EQ(WithFXStageBefore(abc, 0, 3), (FXStages{{1, 2}, {3}, {0}}));
  EXPECT_EQ(WithFXStageBefore(abc, 2, 0), (FXStages{{3}, {0}, {1, 2}}));
  // Before itself or before its follower is no move.
  for (const int same : {1, 2}) EXPECT_EQ(WithFXStageBefore(abc, 1, same), abc);
  // The merged stage's pedals go behind those of the target, whichever of the two came first.
  EXPECT_EQ(WithFXStagesMerged(abc, 2, 0), (FXStages{{0, 3}, {1, 2}}));
  EXPECT_EQ(WithFXStagesMerged(abc, 0, 1), (FXStages{{1, 2, 0}, {3}}));
  for (const int none : {-1, 0, 3}) EXPECT_EQ(WithFXStagesMerged(abc, 0, none), abc);
}

TEST(PedalMoves, OfEachKindTheFirstFreeOneCanBeAdded) {
  std::vector<int> slots(kFXSlots);
  std::iota(slots.begin(), slots.end(), 0);
  EXPECT_EQ(FreeFXPedals({}, slots), (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
  // With 0, 10, 18 and 28 in use, 0 and 10 give way to 11 and 38, while the other firsts stay.
  EXPECT_EQ(FreeFXPedals({{0}, {10, 28}, {18}}, slots),
            (std::vector<int>{1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 38}));
  EXPECT_TRUE(FreeFXPedals({slots}, slots).empty());
}

}  // namespace
