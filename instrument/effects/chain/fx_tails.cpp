#include "instrument/effects/chain/fx_tails.h"

#include <algorithm>
#include <array>
#include <string_view>

int FXMixParam(int kind) {
  static const std::array<int, kFXKinds> places = [] {
    std::array<int, kFXKinds> found{};
    for (int k = 0; k < kFXKinds; ++k) {
      const auto& rows = FXRegistry()[k].params;
      const auto isMix = [](const FXParamRow& row) { return std::string_view(row.name).ends_with(" Mix"); };
      found[k] = static_cast<int>(std::find_if(rows.begin(), rows.end(), isMix) - rows.begin());
    }
    return found;
  }();
  return places[kind];
}

bool IsFXHeard(int slot, const FXValues& values, const FXLinks& links) {
  const int mix = FXMixParam(FXSlotKind(slot));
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
