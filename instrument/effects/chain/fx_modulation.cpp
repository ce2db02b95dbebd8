/*
 * Works out the value of each pedal parameter from its knob and the links that move it, and sets
 * it in the units. FXLinks drops links that do nothing or point nowhere, sorts the rest by
 * parameter and notes the range of each. FXKnobs goes through the chain's stages, picks the units
 * that the sends use and sets their values: all of them in a first piece, later only those that
 * move.
 */
#include "instrument/effects/chain/fx_modulation.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kNoAmount = 1e-6;
constexpr double kOutputScale = 10;  // levels of blocks are small

bool Exists(const FXLink& link) {
  // One limit for each source, in the order of FXLink's values. Value reads the arrays without a
  // check, so an index beyond them must be stopped here.
  constexpr int kCounts[] = {8, 7, kFXBlocks, 4, 4};
  return std::abs(link.amount) > kNoAmount && std::isfinite(link.amount) && link.index >= 0 &&
         link.index < kCounts[link.source] && link.block >= 0 && link.block < kFXBlocks &&
         FXTargetOfParam(link.param).slot >= 0;
}

double Value(const FXLink& link, const FXSources& sources) {
  switch (link.source) {
    case FXLink::kMacro:
      return std::clamp(sources.macros[link.index], -1.0, 1.0);
    case FXLink::kPerformance:
      return sources.performance[link.index];
    case FXLink::kOutput:
      return sources.outputs[link.index] * kOutputScale;
    case FXLink::kLfo:
      return sources.lfos[link.block][link.index];
    case FXLink::kArp:
      return sources.arps[link.block][link.index];
  }
  return 0;
}

}  // namespace

FXLinks::FXLinks(const std::vector<FXLink>& links) {
  std::copy_if(links.begin(), links.end(), std::back_inserter(mLinks), Exists);
  std::stable_sort(mLinks.begin(), mLinks.end(),
                   [](const FXLink& a, const FXLink& b) { return a.param < b.param; });
  // Links of one parameter now lie side by side, and their range is [mFirst, mEnd): with
  // parameters 4, 4, 9 it is 0 to 2 for 4 and 2 to 3 for 9.
  for (size_t i = 0; i < mLinks.size(); ++i) {
    const auto [slot, param] = FXTargetOfParam(mLinks[i].param);
    if (!Any(slot, param)) mFirst[slot][param] = static_cast<uint16_t>(i);
    mEnd[slot][param] = static_cast<uint16_t>(i + 1);
    const FXLink::Source source = mLinks[i].source;
    // These two alone don't make a parameter move, so after the first piece Send leaves it as it
    // is.
    const bool moves = source != FXLink::kPerformance && source != FXLink::kOutput;
    mMoves[slot][param] |= moves;
    mAnyMoves |= moves;
  }
}

double FXLinks::Sum(int slot, int param, const FXSources& sources) const {
  double sum = 0;
  for (int i = mFirst[slot][param]; i < mEnd[slot][param]; ++i)
    sum += mLinks[i].amount * Value(mLinks[i], sources);
  return sum;
}

double FXLinks::Reach(int slot, int param) const {
  double reach = 0;
  // Adds sizes without signs, so opposite links don't cancel out: 0.5 from a macro and -0.2 from
  // an output reach 0.5 + 0.2 * 10 = 2.5.
  for (int i = mFirst[slot][param]; i < mEnd[slot][param]; ++i)
    reach += std::abs(mLinks[i].amount) * (mLinks[i].source == FXLink::kOutput ? kOutputScale : 1);
  return reach;
}

void FXKnobs::Turn(const FXSources& sources, int blocks, bool firstPiece) const {
  for (const auto& stage : chain.Stages())
    for (const int slot : stage) {
      if (!chain.Unit(slot, 0)) continue;
      FXBase* units[kFXBlocks];
      int count = 0;
      if (sends.shared[slot]) {
        units[count++] = chain.Unit(slot, FXPedal::kShared);
      } else {
        for (int b = 0; b < kFXBlocks; ++b)
          if (blocks >> b & 1 && sends.Takes(slot, b)) units[count++] = chain.Unit(slot, b);
      }
      Send(slot, sources, units, count, firstPiece);
    }
}

void FXKnobs::TurnForModulator(const FXSources& sources, int block) const {
  for (const auto& stage : chain.Stages())
    for (const int slot : stage) {
      FXBase* const unit = chain.Unit(slot, block);
      // Sets all values each time, not just those that move.
      if (unit && sends.Takes(slot, block)) Send(slot, sources, &unit, 1, true);
    }
}

void FXKnobs::Send(int slot, const FXSources& sources, FXBase* const* units, int count, bool all) const {
  for (int i = 0; i < FXValues::ParamCount(slot); ++i) {
    if (!all && !links.Moves(slot, i)) continue;
    double value = values.at[slot][i];
    if (links.Any(slot, i)) {
      const FXParamRow& row = FXValues::Row(slot, i);
      // The sum counts in widths of the parameter's range: from 0 to 200 with the knob at 100, a
      // sum of 0.25 gives 150, and 1 would give 300 and is held at 200.
      value = std::clamp(value + links.Sum(slot, i, sources) * (row.max - row.min), row.min, row.max);
    }
    for (int unit = 0; unit < count; ++unit) units[unit]->SetParam(i, value);
  }
}
