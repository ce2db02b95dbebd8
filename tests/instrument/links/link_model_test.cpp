/*
 * Checks the table that links a source, such as a macro, an LFO, a performance control or an arp,
 * to a parameter with an amount. Links go in through Set or through Replace with whole tables, and
 * are read back by Get, Has and List. Setting an amount of 0 or toggling an existing link removes
 * it. The model also gathers marks for changed blocks, which TakeChanged hands out and clears.
 */
#include "instrument/links/link_model.h"

#include <cmath>

#include <gtest/gtest.h>

namespace {

// A block has 219 parameters, so the third one starts at 2 * 219 = 438 and its cutoff is 479.
constexpr int kCutoffOfBlock3 = 2 * 219 + 41, kMasterCutoff = 2201, kMacro1 = 2203, kArpRandomOfBlock3 = 2361;

TEST(LinkModel, EveryKindOfLinkIsSetReadListedAndRemoved) {
  const Link links[] = {
      {LinkSource::Macro(7), kCutoffOfBlock3, 1},
      {LinkSource::Macro(0), kArpRandomOfBlock3, 0.5},
      {LinkSource::Macro(1), kMacro1, -1},
      {LinkSource::Lfo(2, 3), kCutoffOfBlock3, -0.25},
      {LinkSource::Lfo(5, 0), kMacro1, 0.5},
      {LinkSource::Lfo(5, 0), kMasterCutoff, 0.75},
      {LinkSource::Performance(14), kCutoffOfBlock3, 0.1},
      {LinkSource::Performance(LinkSource::kPitchBend), 3502, 0.2},
      {LinkSource::Arp(2, 0), kCutoffOfBlock3, 0.3},
      {LinkSource::Arp(1, 3), kMacro1, 0.4},
      {LinkSource::Arp(1, 2), 3502, 1},
  };
  LinkModel model;
  for (const Link& link : links) EXPECT_TRUE(model.Set(link.source, link.param, link.amount));
  // Compared exactly, so amounts like 0.1 must not be rounded on their way through the tables.
  for (const Link& link : links) EXPECT_EQ(model.Get(link.source, link.param), link.amount);
  const std::vector<Link> list = model.List();
  EXPECT_TRUE(std::is_permutation(std::begin(links), std::end(links), list.begin(), list.end()));
  for (const Link& link : links) EXPECT_TRUE(model.Toggle(link.source, link.param));
  EXPECT_TRUE(model.List().empty());
}

TEST(LinkModel, WhatCantBeLinkedStaysUnlinked) {
  LinkModel model;
  EXPECT_FALSE(model.Set(LinkSource::Lfo(1, 0), kCutoffOfBlock3, 1));  // another block's LFO
  EXPECT_FALSE(model.Set(LinkSource::Lfo(8, 0), kMacro1, 1));
  EXPECT_FALSE(model.Set(LinkSource::Macro(8), kMacro1, 1));
  EXPECT_FALSE(model.Set(LinkSource::Macro(-1), kMacro1, 1));
  EXPECT_FALSE(model.Set(LinkSource::Performance(15), kMacro1, 1));
  // Eight blocks of 219 end at 1751, so 1752 is the first number past them.
  for (const int param : {-1, 1752, 2199, 3503}) EXPECT_FALSE(model.Set(LinkSource::Macro(0), param, 1));
  // Macro 0 may move the second macro, so here it is the amount that gets refused, as is one too
  // small to count below.
  EXPECT_FALSE(model.Set(LinkSource::Macro(0), kMacro1 + 1, NAN));
  EXPECT_FALSE(model.Set(LinkSource::Macro(0), kMacro1 + 1, 1e-7));
  EXPECT_TRUE(model.List().empty());
}

TEST(LinkModel, TheLastOfTwoBlocksLfosMovesAGlobalParameter) {
  LinkModel model;
  model.Set(LinkSource::Lfo(1, 2), kMasterCutoff, 0.5);
  EXPECT_FALSE(model.Set(LinkSource::Lfo(4, 2), kMasterCutoff, 0));  // that removes nobody else's link
  // LFOs with the same number in different blocks share one place per global parameter, so block
  // index 4 pushes out index 1.
  EXPECT_TRUE(model.Set(LinkSource::Lfo(4, 2), kMasterCutoff, 1));
  EXPECT_FALSE(model.Has(LinkSource::Lfo(1, 2), kMasterCutoff));
  EXPECT_EQ(model.List().size(), 1u);
}

TEST(LinkModel, MarksTheBlocksWhoseLinksChanged) {
  LinkModel model;
  model.TakeChanged();
  model.Set(LinkSource::Macro(0), kCutoffOfBlock3, 1);
  // One bit per block, counted from 0, so the third block is bit 2.
  EXPECT_EQ(model.TakeChanged(), 1u << 2);
  model.Set(LinkSource::Macro(0), kCutoffOfBlock3, 1);
  EXPECT_EQ(model.TakeChanged(), 0u);
  model.Set(LinkSource::Macro(0), kMasterCutoff, 1);
  EXPECT_EQ(model.TakeChanged(), LinkModel::kGlobals);
}

// Among the links to other parameters, where older sounds may have them.
TEST(LinkModel, FindsAndMovesOldLinksToMacros) {
  LinkTables tables;
  tables.global.lfoToGlobal.amounts[1][3] = 0.5;
  // The row is the LFO's number and the slot its block, so this reads back as Lfo(6, 1).
  tables.global.lfoToGlobal.slots[1][3] = 6;
  LinkModel model;
  model.Replace(tables);
  EXPECT_EQ(model.Get(LinkSource::Lfo(6, 1), kMacro1), 0.5);
  EXPECT_TRUE(model.Set(LinkSource::Lfo(6, 1), kMacro1, 0));
  EXPECT_TRUE(model.List().empty());
}

}  // namespace
