#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "instrument/links/link.h"
#include "instrument/links/link_rules.h"
#include "instrument/links/link_tables.h"
#include "instrument/numbers/param_ids.h"

int MacroOfParam(int param);                // -1: it is none
int ModSourceOf(const LinkSource& source);  // as a block knows it

// Every modulation link of a product, as it is edited. What plays gets finished lists made from it.
class LinkModel {
 public:
  static constexpr double kLeastAmount = 1e-6;  // below, there is no link

  explicit LinkModel(const ParamMap& params = kVelmoraParams, const PedalKnobs& pedals = kVelmoraPedalKnobs)
      : mParams(params), mPedals(pedals) {}

  // 0 when there is none.
  double Get(const LinkSource& source, int param) const;
  bool Has(const LinkSource& source, int param) const { return Get(source, param) != 0; }
  bool IsLinked(int param) const;  // by any source
  // An amount of 0 removes the link. Of the same LFO in several blocks only one can move a parameter of the
  // whole instrument: the last one set. False when nothing changes, or the two can't be linked.
  bool Set(const LinkSource& source, int param, double amount);
  // Whether a link would be heard, and does no harm: macros that move each other in a circle never come back.
  // What older sounds have linked all the same stays, and can be changed and removed.
  bool CanLink(const LinkSource& source, int param) const;
  // Makes a full link beside those that are there, or removes this one.
  bool Toggle(const LinkSource& source, int param);

  std::vector<Link> ToBlock(int block) const;
  std::vector<Link> ToGlobals() const;  // to all parameters that belong to no block
  std::vector<Link> List() const;

  // Whose links have changed since the last call: bit b for block b, kGlobals for the rest.
  static constexpr uint32_t kGlobals = 1 << 8;
  uint32_t TakeChanged() { return std::exchange(mChanged, 0); }
  // Another number after every change, for those who keep what they have read.
  uint64_t Version() const { return mVersion; }

  const LinkTables& Tables() const { return mTables; }
  void Replace(const LinkTables& tables);

 private:
  bool Moves(int macro, int other) const;

  const ParamMap& mParams;
  PedalKnobs mPedals;
  LinkTables mTables;
  uint32_t mChanged = 0;
  uint64_t mVersion = 1;
};
