/*
 * Asks each kind's tail function about its pedal, joins the answers within a stage and lets those
 * of successive stages follow one another.
 */
#include "instrument/effects/chain/fx_tails.h"

#include <algorithm>

bool IsFXHeard(int slot, const FXValues& values, const FXLinks& links) {
  const int mix = FXRegistry()[FXSlotKind(slot)].mixParam;
  return values.at[slot][mix] > 0 || links.Any(slot, mix);
}

FXTail GetFXTail(int slot, const FXValues& values, const FXLinks& links, double tempo) {
  const int kind = FXSlotKind(slot);
  // The kind is tested first, since IsFXHeard uses it as an index.
  if (kind < 0 || !FXRegistry()[kind].tail || !IsFXHeard(slot, values, links)) return {};
  const auto tail = FXRegistry()[kind].tail;
  FXTail longest = tail(values.at[slot], tempo);
  double moved[FXBase::kMaxParams];
  std::copy_n(values.at[slot], FXBase::kMaxParams, moved);
  for (int i = 0; i < FXValues::ParamCount(slot); ++i) {
    if (!links.Any(slot, i)) continue;
    const FXParamRow& row = FXValues::Row(slot, i);
    const double value = moved[i], reach = links.Reach(slot, i) * (row.max - row.min);
    // Each linked knob is tried at both ends of its reach, the others as set. In a range of 0 to
    // 100, a value of 30 with a reach of 0.5 is tried at 0 (clamped from -20) and 80.
    for (const double end : {value - reach, value + reach}) {
      moved[i] = std::clamp(end, row.min, row.max);
      longest.Join(tail(moved, tempo));
    }
    moved[i] = value;
  }
  return longest;
}

FXTail GetFXTail(const FXStages& stages, const FXSends& sends, const FXValues& values, const FXLinks& links,
                 int block, double tempo) {
  FXTail all;
  for (const auto& stage : stages) {
    FXTail longest;
    for (const int slot : stage)
      if (sends.Takes(slot, block)) longest.Join(GetFXTail(slot, values, links, tempo));
    all.Follow(longest);
  }
  return all;
}
