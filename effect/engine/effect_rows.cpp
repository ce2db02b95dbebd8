/*
 * Plays the effects in a line, in place and with a constant latency. mOrder is what the rows hold;
 * mLine, which Process follows, adds the late units that have left them, so that their delay stays
 * in the path. SetOrder changes the line and softens the seams but sets no values. A Turn with
 * `all` has to come after it, to give newcomers their values and to close the mix of those that
 * left.
 */
#include "effect/engine/effect_rows.h"

#include <algorithm>
#include <cmath>

#include "instrument/effects/chain/fx_tails.h"
#include "instrument/effects/registry.h"
#include "instrument/effects/units/filter.h"

namespace velmora_fx {

// Numbers out of range and repeats are dropped, so 3, 3, -1, 5 becomes 3, 5. As a kind comes in
// once at most, the array can't overflow.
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
    mUnits[kind]->StayLate();
    if (auto* filter = dynamic_cast<FXFilter*>(mUnits[kind].get())) filter->SetPlainLadderHighPass();
  }
  // Only after the loop, since LineOf asks the finished units whether they are late.
  mLine = LineOf(mOrder);
}

EffectRows::Order EffectRows::LineOf(const Order& order) const {
  Order line = order;
  for (int kind = 0; kind < kFXKinds; ++kind)
    if (mUnits[kind]->IsLate() && !order.Has(kind)) line.kinds[line.count++] = kind;
  return line;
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
  mHeld = {};
}

void EffectRows::SetOrder(const Order& order) {
  // Without this, setting the same order again would start needless transitions.
  if (order == mOrder) return;
  const auto jump = [](std::array<RunOut, 2>& sides) {
    for (RunOut& side : sides) side.Jump();
  };
  const Order line = LineOf(order);
  bool hearsOthers = false;
  for (int n = 0; n < line.count; ++n) {
    const int kind = line.kinds[n];
    // Once one place differs, what comes after it hears another input too. From 0 1 2 3 to 0 2 1
    // 3, effect 0 goes on undisturbed while 2, 1 and 3 get a transition.
    hearsOthers |= n >= mLine.count || mLine.kinds[n] != kind;
    // A newcomer may hold sound from when it last played. That is cleared, and so is what its
    // input remembers, before the jump below.
    if (!mLine.Has(kind)) {
      mUnits[kind]->Reset(mSampleRate);
      for (RunOut& side : mInputs[kind]) side.Clear();
    }
    if (hearsOthers) jump(mInputs[kind]);
  }
  jump(mOutput);
  mOrder = order;
  mLine = line;
}

void EffectRows::Turn(const FXValues& values, const FXLinks& links, const FXSources& sources, bool all) {
  // LineOf puts the units that left behind the first mOrder.count places, so this reaches just
  // those. They run on for their delay only.
  for (int n = mOrder.count; all && n < mLine.count; ++n)
    mUnits[mLine.kinds[n]]->SetParam(FXRegistry()[mLine.kinds[n]].mixParam, 0);
  for (int n = 0; n < mOrder.count; ++n) {
    const int kind = mOrder.kinds[n];
    for (int i = 0; i < FXValues::ParamCount(kind); ++i) {
      if (!all && !links.Moves(kind, i)) continue;
      double value = values.at[kind][i];
      if (links.Any(kind, i)) {
        const FXParamRow& row = FXValues::Row(kind, i);
        // Links add a share of the parameter's whole range. In a range of 0 to 100, a knob at 80
        // with a sum of 0.5 would come to 130 and is held at 100.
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
  for (int n = 0; n < mLine.count; ++n) {
    leadOver(mInputs[mLine.kinds[n]]);
    mUnits[mLine.kinds[n]]->Process(left, right, frames);
  }
  leadOver(mOutput);
  HoldBack(mHeld[0], left, frames);
  HoldBack(mHeld[1], right, frames);
}

// A delay as long as `held`, done by swapping in place. `held` has the oldest frame first, before
// and after.
void EffectRows::HoldBack(Held& held, double* side, int frames) {
  // With a, b held and 1 2 3 4 5 coming in, the rotation gives 4 5 1 2 3 and the swap a b 1 2 3,
  // with 4, 5 held.
  if (const int more = frames - static_cast<int>(held.size()); more >= 0) {
    std::rotate(side, side + more, side + frames);
    std::swap_ranges(held.begin(), held.end(), side);
  } else {
    // A piece shorter than the delay: with a, b, c held and 1 2 coming in, a b goes out, and the
    // rotation turns 1 2 c into c 1 2.
    std::swap_ranges(side, side + frames, held.begin());
    std::rotate(held.begin(), held.begin() + frames, held.end());
  }
}

void EffectRows::Warm(const FXValues& values, const FXLinks& links) {
  for (int n = 0; n < mOrder.count; ++n)
    if (IsFXHeard(mOrder.kinds[n], values, links)) mUnits[mOrder.kinds[n]]->PrepareForRender();
}

// Counts the rows alone: late units that run on behind them have their mix closed and add nothing
// to hear.
FXTail TailOf(const EffectRows::Order& order, const FXValues& values, const FXLinks& links, double tempo) {
  FXTail all;
  for (int n = 0; n < order.count; ++n) all.Follow(GetFXTail(order.kinds[n], values, links, tempo));
  return all;
}

}  // namespace velmora_fx
