#include "instrument/effects/chain/fx_tails.h"

FXTail GetFXTail(const FXStages& stages, const FXSends& sends, const FXValues& values, int block,
                 double tempo) {
  FXTail all;
  for (const auto& stage : stages) {
    FXTail longest;
    for (const int slot : stage) {
      const int kind = FXSlotKind(slot);
      if (kind >= 0 && FXRegistry()[kind].tail && sends.Takes(slot, block))
        longest.Join(FXRegistry()[kind].tail(values.at[slot], tempo));
    }
    longest.echoSpan += all.echoSpan;
    all.Join(longest);
  }
  return all;
}
