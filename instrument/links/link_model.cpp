/*
 * Keeps the amounts of links in tables and answers by source and parameter what is stored there. A
 * parameter number becomes a Destination, and with the source that becomes a Cell, which points
 * into the tables; reading, setting and the check of what can be linked all go this way. An LFO or
 * arpeggiator link to a macro can also lie in a second, older place, which Get falls back to and
 * Set clears. Set and Replace mark whose links changed and raise the version, and the lists walk
 * the same tables back into Link values.
 */
#include "instrument/links/link_model.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "instrument/numbers/mod_source.h"

namespace {

constexpr int kBlocks = kNumBlocks, kFirstMacro = GlobalParam::kMacro;

// Where a parameter has its place in the tables.
struct Destination {
  int block = -1;  // -1: it belongs to none
  int index = -1;  // -1: it can't be linked

  // A block's parameter beyond kBlockDestinations keeps block at -1, and unless its number lies in
  // the global range index stays -1 too, so Find gives nothing for it. A global one is counted
  // from kFirstGlobalParam: 2210 becomes index 10.
  Destination(const ParamMap& params, int param) {
    const ParamPlace place = params.PlaceOf(param);
    if (place.block >= 0 && place.param < kBlockDestinations) {
      block = place.block;
      index = place.param;
    } else if (param >= kFirstGlobalParam && param < kFirstGlobalParam + kGlobalDestinations) {
      index = param - kFirstGlobalParam;
    }
  }
  // Macros are global parameters too, so the index is moved back by the place of the first one. A
  // block's parameter may have the same index, hence the test of block.
  int Macro() const {
    const int macro = index - (kFirstMacro - kFirstGlobalParam);
    return block < 0 && macro >= 0 && macro < kLinkMacros ? macro : -1;
  }
};

// The amount of a link, and the block that its source belongs to where that isn't plain from the place.
struct Cell {
  double* amount = nullptr;
  int* slot = nullptr;

  explicit operator bool() const { return amount; }
  double Get(const LinkSource& source) const {
    // One cell serves the same LFO of all blocks: with 2 in the slot, a question for block 0 gets
    // 0.
    const bool mine = amount && (!slot || *slot == source.block);
    return mine && std::fabs(*amount) > LinkModel::kLeastAmount ? *amount : 0;
  }
  // Needs a cell that isn't empty, as amount is written without a look. It takes the cell over
  // from whichever block had it.
  void Set(const LinkSource& source, double value) const {
    *amount = value;
    if (slot) *slot = value == 0 ? -1 : source.block;
  }
};

template <int N>
Cell CellOf(OwnedLinks<N>& links, int source, int index) {
  return {&links.amounts[source][index], &links.slots[source][index]};
}

bool Exists(const LinkSource& source) {
  // In the order of LinkSource::Kind, which is the index here.
  constexpr int kCounts[] = {kLinkMacros, kLinkLfos, kLinkPerfSources, kLinkArpLanes};
  const bool owned = source.kind == LinkSource::kLfo || source.kind == LinkSource::kArp;
  return source.index >= 0 && source.index < kCounts[source.kind] &&
         (!owned || (source.block >= 0 && source.block < kBlocks));
}

// Empty where nothing can be linked.
Cell Find(LinkTables& tables, const LinkSource& source, const Destination& to) {
  if (to.index < 0 || !Exists(source)) return {};
  const int i = source.index;
  if (to.block < 0) {
    GlobalLinks& links = tables.global;
    switch (source.kind) {
      case LinkSource::kMacro:
        return {&links.mMacroGlobalRoutes[i][to.index]};
      case LinkSource::kPerformance:
        return {&links.mPerfGlobalRoutes[i][to.index]};
      case LinkSource::kLfo:
        return to.Macro() < 0 ? CellOf(links.lfoToGlobal, i, to.index)
                              : CellOf(links.lfoToMacro, i, to.Macro());
      case LinkSource::kArp:
        return to.Macro() < 0 ? CellOf(links.arpToGlobal, i, to.index)
                              : CellOf(links.arpToMacro, i, to.Macro());
    }
  }
  BlockLinks& links = tables.blocks[to.block];
  // LFOs and lanes of a block don't reach the parameters of another; the cell is then empty.
  const bool own = source.block == to.block;
  switch (source.kind) {
    case LinkSource::kMacro:
      return {&links.mMacroLinks[i][to.index]};
    case LinkSource::kPerformance:
      return {&links.mPerfLinks[i][to.index]};
    case LinkSource::kLfo:
      return {own ? &links.mLfoLinks[i][to.index] : nullptr};
    case LinkSource::kArp:
      return {own ? &links.mArpLinks[i][to.index] : nullptr};
  }
  return {};
}

// Older sounds may keep the link from an LFO to a macro among those to the other parameters. It counts, and
// goes when the link is set anew.
Cell FindOld(LinkTables& tables, const LinkSource& source, const Destination& to) {
  if (to.Macro() < 0 || !Exists(source)) return {};
  // Here the column is the global index, not the number of the macro as in lfoToMacro.
  if (source.kind == LinkSource::kLfo) return CellOf(tables.global.lfoToGlobal, source.index, to.index);
  if (source.kind == LinkSource::kArp) return CellOf(tables.global.arpToGlobal, source.index, to.index);
  return {};
}

// Calls take(index, amount) for each link of a row.
template <int N, class F>
void ForEach(const double (&row)[N], F&& take) {
  for (int i = 0; i < N; ++i) {
    if (std::fabs(row[i]) > LinkModel::kLeastAmount) take(i, row[i]);
  }
}

}  // namespace

int MacroOfParam(int param) {
  const int macro = param - kFirstMacro;
  return macro >= 0 && macro < kLinkMacros ? macro : -1;
}

static_assert(ModSource::kPitchBend + kFirstOutputSource == ModSource::kBlockOutput);
int ModSourceOf(const LinkSource& source) {
  switch (source.kind) {
    case LinkSource::kMacro:
      return ModSource::kMacro + source.index;
    case LinkSource::kLfo:
      return ModSource::kLfo + source.index;
    case LinkSource::kPerformance:
      return ModSource::kPitchBend + source.index;
    case LinkSource::kArp:
      return ModSource::kArp + source.index;
  }
  return -1;
}

double LinkModel::Get(const LinkSource& source, int param) const {
  auto& tables = const_cast<LinkTables&>(mTables);  // only read
  const Destination to(mParams, param);
  const double amount = Find(tables, source, to).Get(source);
  // The newer place wins. The older one counts only if this source has nothing there.
  return amount != 0 ? amount : FindOld(tables, source, to).Get(source);
}

bool LinkModel::Set(const LinkSource& source, int param, double amount) {
  const Destination to(mParams, param);
  const Cell cell = Find(mTables, source, to), old = FindOld(mTables, source, to);
  if (!cell || !std::isfinite(amount)) return false;
  // Done before the comparison, so that 1.5 on a link that stands at 1 is no change.
  amount = std::fabs(amount) > kLeastAmount ? std::clamp(amount, -1.0, 1.0) : 0;
  if (amount == Get(source, param)) return false;
  // The old place has to be cleared, or Get would fall back to it once the new link is removed.
  // When removing, one of the two cells may belong to the LFO of another block, and that one
  // stays.
  if (old && (amount != 0 || old.Get(source) != 0)) old.Set(source, 0);
  if (amount != 0 || cell.Get(source) != 0) cell.Set(source, amount);
  // The bits of the blocks lie below kGlobals, so there is room for 8 of them.
  mChanged |= to.block < 0 ? kGlobals : 1u << to.block;
  ++mVersion;
  return true;
}

// Whether one macro moves another, directly or through others.
bool LinkModel::Moves(int macro, int other) const {
  // Starts with the macro itself, so CanLink offers no new link from a macro to itself. Rounds go
  // on until one adds nothing: with links from 0 to 1 and from 1 to 2 the bits grow from 1 to 3 to
  // 7, and the third round ends it.
  uint32_t reached = 1u << macro, last = 0;
  while (reached != last) {
    last = reached;
    for (int from = 0; from < kLinkMacros; ++from) {
      for (int to = 0; last >> from & 1 && to < kLinkMacros; ++to) {
        if (Has(LinkSource::Macro(from), kFirstMacro + to)) reached |= 1u << to;
      }
    }
  }
  return reached >> other & 1;
}

bool LinkModel::CanLink(const LinkSource& source, int param) const {
  if (Has(source, param)) return true;
  const Destination to(mParams, param);
  if (!Find(const_cast<LinkTables&>(mTables), source, to)) return false;  // only looks
  const ParamPlace place = mParams.PlaceOf(param);
  if (place.block >= 0) return FollowsLinks(place.param);
  if (const int macro = to.Macro(); macro >= 0) {
    // If macro 2 already moves macro 0, a link from 0 to 2 would close the circle and is refused.
    return source.kind != LinkSource::kMacro || !Moves(macro, source.index);
  }
  return param == GlobalParam::kMasterCutoff || param == GlobalParam::kMasterResonance ||
         std::any_of(mPedals.begin(), mPedals.end(),
                     [=](const ParamRange& sets) { return PedalFollowsLinks(sets, param); });
}

bool LinkModel::Toggle(const LinkSource& source, int param) {
  return Set(source, param, Has(source, param) ? 0 : 1);
}

void LinkModel::Replace(const LinkTables& tables) {
  // Compares bytes, slots included, so a change of owner alone counts too. It has to happen before
  // the tables are copied.
  const auto differ = [](const auto& a, const auto& b) { return std::memcmp(&a, &b, sizeof(a)) != 0; };
  for (int b = 0; b < kBlocks; ++b) {
    if (differ(tables.blocks[b], mTables.blocks[b])) mChanged |= 1u << b;
  }
  if (differ(tables.global, mTables.global)) mChanged |= kGlobals;
  mTables = tables;
  ++mVersion;
}

bool LinkModel::IsLinked(int param) const {
  const int block = Destination(mParams, param).block;
  const auto any = [&](LinkSource::Kind kind, int count, int owner) {
    for (int i = 0; i < count; ++i) {
      if (Has({kind, i, owner}, param)) return true;
    }
    return false;
  };
  if (any(LinkSource::kMacro, kLinkMacros, -1) || any(LinkSource::kPerformance, kLinkPerfSources, -1))
    return true;
  for (int b = 0; b < kBlocks; ++b) {
    // A block's parameter can only be moved by LFOs and lanes of its own block, a global one by
    // those of any block.
    if (block >= 0 && b != block) continue;
    if (any(LinkSource::kLfo, kLinkLfos, b) || any(LinkSource::kArp, kLinkArpLanes, b)) return true;
  }
  return false;
}

std::vector<Link> LinkModel::ToBlock(int block) const {
  std::vector<Link> result;
  const auto add = [&](const auto& rows, auto&& source) {
    for (int i = 0; i < static_cast<int>(std::size(rows)); ++i) {
      ForEach(rows[i], [&](int index, double amount) {
        result.push_back({source(i), mParams.NumberOf(block, index), amount});
      });
    }
  };
  const BlockLinks& links = mTables.blocks[block];
  add(links.mMacroLinks, [](int i) { return LinkSource::Macro(i); });
  add(links.mLfoLinks, [&](int i) { return LinkSource::Lfo(block, i); });
  add(links.mPerfLinks, [](int i) { return LinkSource::Performance(i); });
  add(links.mArpLinks, [&](int i) { return LinkSource::Arp(block, i); });
  return result;
}

std::vector<Link> LinkModel::ToGlobals() const {
  std::vector<Link> result;
  const auto add = [&](const auto& rows, LinkSource::Kind kind) {
    for (int i = 0; i < static_cast<int>(std::size(rows)); ++i) {
      ForEach(rows[i], [&](int index, double amount) {
        result.push_back({{kind, i}, kFirstGlobalParam + index, amount});
      });
    }
  };
  const auto addOwned = [&](const auto& links, LinkSource::Kind kind, int firstParam) {
    for (int i = 0; i < 4; ++i) {
      ForEach(links.amounts[i], [&](int index, double amount) {
        const int block = links.slots[i][index];
        // An amount whose slot names no block has no source to report, so it is left out.
        if (block >= 0 && block < kBlocks) result.push_back({{kind, i, block}, firstParam + index, amount});
      });
    }
  };
  const GlobalLinks& links = mTables.global;
  add(links.mMacroGlobalRoutes, LinkSource::kMacro);
  add(links.mPerfGlobalRoutes, LinkSource::kPerformance);
  addOwned(links.lfoToMacro, LinkSource::kLfo, kFirstMacro);
  // Links to macros in the older place come out here, with the same parameter number as those from
  // lfoToMacro.
  addOwned(links.lfoToGlobal, LinkSource::kLfo, kFirstGlobalParam);
  addOwned(links.arpToMacro, LinkSource::kArp, kFirstMacro);
  addOwned(links.arpToGlobal, LinkSource::kArp, kFirstGlobalParam);
  return result;
}

std::vector<Link> LinkModel::List() const {
  std::vector<Link> result = ToGlobals();
  for (int b = 0; b < kBlocks; ++b) {
    const std::vector<Link> links = ToBlock(b);
    result.insert(result.end(), links.begin(), links.end());
  }
  return result;
}
