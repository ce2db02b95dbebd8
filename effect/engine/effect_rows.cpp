#include "effect/engine/effect_rows.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "instrument/effects/registry.h"
#include "instrument/effects/units/filter.h"

namespace velmora_fx {
namespace {

int MixOf(int kind) {
  const auto& rows = FXRegistry()[kind].params;
  const auto isMix = [](const FXParamRow& row) { return std::string_view(row.name).ends_with(" Mix"); };
  return static_cast<int>(std::find_if(rows.begin(), rows.end(), isMix) - rows.begin());
}

bool IsHeard(int kind, const FXValues& values, const FXLinks& links) {
  const int mix = MixOf(kind);
  return values.at[kind][mix] > 0 || links.Any(kind, mix);
}

}  // namespace

EffectRows::Order::Order(const FXStages& rows) {
  for (const auto& row : rows)
    for (const int kind : row)
      if (kind >= 0 && kind < kFXKinds && !Has(kind)) kinds[count++] = kind;
}

bool EffectRows::Order::Has(int kind) const {
  return std::find(kinds.begin(), kinds.begin() + count, kind) != kinds.begin() + count;
}

EffectRows::EffectRows() {
  for (int kind = 0; kind < kFXKinds; ++kind) {
    mUnits[kind] = FXRegistry()[kind].make();
    if (auto* filter = dynamic_cast<FXFilter*>(mUnits[kind].get())) filter->SetPlainLadderHighPass();
  }
}

void EffectRows::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  for (const auto& unit : mUnits) unit->Reset(sampleRate);
  const auto clear = [sampleRate](std::array<RunOut, 2>& sides) {
    for (RunOut& side : sides) {
      side.SetSampleRate(sampleRate);
      side.Clear();
    }
  };
  for (auto& input : mInputs) clear(input);
  clear(mOutput);
}

void EffectRows::SetOrder(const Order& order) {
  if (order == mOrder) return;
  const auto jump = [](std::array<RunOut, 2>& sides) {
    for (RunOut& side : sides) side.Jump();
  };
  bool hearsOthers = false;
  for (int n = 0; n < order.count; ++n) {
    const int kind = order.kinds[n];
    hearsOthers |= n >= mOrder.count || mOrder.kinds[n] != kind;
    if (!mOrder.Has(kind)) {
      mUnits[kind]->Reset(mSampleRate);
      for (RunOut& side : mInputs[kind]) side.Clear();
    }
    if (hearsOthers) jump(mInputs[kind]);
  }
  jump(mOutput);
  mOrder = order;
}

void EffectRows::Turn(const FXValues& values, const FXLinks& links, const FXSources& sources, bool all) {
  for (int n = 0; n < mOrder.count; ++n) {
    const int kind = mOrder.kinds[n];
    for (int i = 0; i < FXValues::ParamCount(kind); ++i) {
      if (!all && !links.Moves(kind, i)) continue;
      double value = values.at[kind][i];
      if (links.Any(kind, i)) {
        const FXParamRow& row = FXValues::Row(kind, i);
        value = std::clamp(value + links.Sum(kind, i, sources) * (row.max - row.min), row.min, row.max);
      }
      mUnits[kind]->SetParam(i, value);
    }
  }
}

bool EffectRows::AnyMoves(const FXLinks& links) const {
  for (int n = 0; n < mOrder.count; ++n)
    for (int i = 0; i < FXValues::ParamCount(mOrder.kinds[n]); ++i)
      if (links.Moves(mOrder.kinds[n], i)) return true;
  return false;
}

void EffectRows::TakeRoom(FXRoom& room) {
  for (const auto& unit : mUnits) unit->TakeRoom(room);
}

void EffectRows::SetTempo(double beatsPerMinute, bool transportRuns) {
  for (const auto& unit : mUnits) unit->SetTempo(beatsPerMinute, transportRuns);
}

void EffectRows::Process(double* left, double* right, int frames) {
  const auto leadOver = [&](std::array<RunOut, 2>& sides) {
    sides[0].Lead(left, frames, false);
    sides[1].Lead(right, frames, false);
  };
  for (int n = 0; n < mOrder.count; ++n) {
    leadOver(mInputs[mOrder.kinds[n]]);
    mUnits[mOrder.kinds[n]]->Process(left, right, frames);
  }
  leadOver(mOutput);
}

void EffectRows::Warm(const FXValues& values, const FXLinks& links) {
  for (int n = 0; n < mOrder.count; ++n)
    if (IsHeard(mOrder.kinds[n], values, links)) mUnits[mOrder.kinds[n]]->PrepareForRender();
}

FXTail TailOf(const EffectRows::Order& order, const FXValues& values, const FXLinks& links, double tempo) {
  FXTail longest;
  for (int n = 0; n < order.count; ++n) {
    const int kind = order.kinds[n];
    if (FXRegistry()[kind].tail && IsHeard(kind, values, links))
      longest.Join(FXRegistry()[kind].tail(values.at[kind], tempo));
  }
  return longest;
}

}  // namespace velmora_fx
