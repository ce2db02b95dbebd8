#include "instrument/effects/chain/fx_tails.h"

bool IsFXHeard(int slot, const FXValues& values, const FXLinks& links) {
  const int mix = FXRegistry()[FXSlotKind(slot)].mixParam;
  return values.at[slot][mix] > 0 || links.Any(slot, mix);
}

FXTail GetFXTail(int slot, const FXValues& values, const FXLinks& links, double tempo) {
  const int kind = FXSlotKind(slot);
  if (kind < 0 || !FXRegistry()[kind].tail || !IsFXHeard(slot, values, links)) return {};
  return FXRegistry()[kind].tail(values.at[slot], tempo);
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
