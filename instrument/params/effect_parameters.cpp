/*
 * Builds the effect's parameter list from copies of the instrument's rows. RowsBelow drops rows
 * whose number lies past the effect's shorter range, lets OfEffect alter some of the rest and sets
 * their automation flags anew. The entry point declares the blocks, then the global parameters,
 * then one pedal of each kind.
 */
#include "instrument/params/effect_parameters.h"

#include <algorithm>
#include <vector>

#include "instrument/effects/registry.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/effect_ids.h"
#include "instrument/params/parameters.h"
#include "instrument/params/texts.h"

namespace {

using Row = ParamRow;
using P = BlockParam;

// A list that ends earlier than the instrument's.
Row First(int count, Row row) {
  // Texts and maximum change together, as the highest value is the index of the last text. The
  // default is kept, so it must lie below the count.
  row.texts = row.texts.first(count);
  row.max = count - 1;
  return row;
}

Row From(double min, Row row) {
  row.min = min;
  return row;
}

// The rows are the instrument's, but for these.
Row OfEffect(const Row& row) {
  // Block and global rows can share this switch because their numbers don't meet: the blocks' end
  // at 225, the global ones begin at 2200.
  switch (row.number) {
    case P::kVolume:
      return Row::Number(row.number, row.name, 50, 0, 200, 0.1, "%");
    case P::kWaveform:
      return First(9, row);
    case P::kAttack:
    case P::kFilterAttack:
      return From(0, row);
    case P::kDFM:
      return Row::Switch(row.number, "FM");
    case P::kBlend:
      // Leaves out the last name, Spectral, which is number 23.
      return Row::Choice(row.number, row.name, std::span(kBlendModeNames).first(23));
    case P::Lfo(0, P::kLfoRetrig):
      return Row::Switch(row.number, row.name).Times(row.count, row.stride);
    case P::kArpRate: {
      Row rate = row;
      rate.defaultValue = 2;
      rate.max = 50;
      return rate;
    }
    case P::kArpRetrig:
      return Row::Switch(row.number, row.name);
    case P::kArpType:
      return First(8, row);
    case P::kCrushMix:
      return Row::Number(row.number, "Gate", -90, -90, 0, 0.1, "dB");
    case GlobalParam::kPitchBendRange: {
      Row range = row;
      range.label = "st";
      return range;
    }
    default:
      return row;
  }
}

// Without notes, nothing else of all that lies before the effects is heard.
bool IsHeard(const Row& row) {
  return row.number == GlobalParam::kMasterVolume || row.number == GlobalParam::kMacro;
}

// Those with a number below the end. A host may automate what is heard.
std::vector<Row> RowsBelow(int end, std::span<const Row> rows) {
  std::vector<Row> result;
  for (const Row& row : rows) {
    if (row.number >= end) continue;
    result.push_back(OfEffect(row));
    // Set after OfEffect, since some of its rows are made from scratch.
    result.back().flags = IsHeard(row) ? iplug::IParam::kFlagsNone : iplug::IParam::kFlagCannotAutomate;
  }
  return result;
}

}  // namespace

void DeclareVelmoraFXParams(iplug::Plugin& plugin) {
  // The second block begins at 201, so the rows from kAFM on are dropped.
  const std::vector<Row> blockRows = RowsBelow(kVelmoraFXParams.NumberOf(1, 0), BlockParamRows());
  for (int block = 0; block < kNumBlocks; ++block)
    DeclareParams(plugin, blockRows, kVelmoraFXParams.NumberOf(block, 0), " " + std::to_string(block + 1));
  // Comes after the loop to have the last word on the first block's switch.
  plugin.GetParam(P::kOscOn)->InitBool("Osc On 1", true, "", iplug::IParam::kFlagCannotAutomate);
  DeclareParams(plugin, RowsBelow(kFirstFXParam, GlobalParamRows()));

  for (int kind = 0; kind < kFXKinds; ++kind) {
    // A copy, so the changed default below doesn't reach the registry.
    std::vector<FXParamRow> rows(FXRegistry()[kind].params.begin(), FXRegistry()[kind].params.end());
    // The equaliser stands open: without gains it changes nothing.
    if (kind == 0) rows.back().defaultValue = 100;
    DeclareEffectParams(plugin, rows, GetFXEffectParamStart(kind));
  }
}
