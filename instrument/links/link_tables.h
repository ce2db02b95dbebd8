#pragma once

#include "instrument/links/link.h"
#include "instrument/numbers/block_params.h"
#include "instrument/numbers/blocks.h"

// The modulation links as they are stored: an amount from -1 to 1 for every source and destination, 0 for
// none. Sources of a block are its own LFOs and arpeggiator lanes, the macros and the performance sources.

// A block's parameters, up to its arpeggiator's four random amounts.
inline constexpr int kBlockDestinations = BlockParam::kArpRandom + 4;
// All parameters from kFirstGlobalParam on.
inline constexpr int kGlobalDestinations = 1303;
inline constexpr int kFirstGlobalParam = 2200;

struct BlockLinks {
  double mLfoLinks[kLinkLfos][kBlockDestinations] = {};
  double mArpLinks[kLinkArpLanes][kBlockDestinations] = {};
  double mMacroLinks[kLinkMacros][kBlockDestinations] = {};
  double mPerfLinks[kLinkPerfSources][kBlockDestinations] = {};
};

// Links of one kind of source that each block has for itself. The slot names the block that owns the link.
template <int Destinations>
struct OwnedLinks {
  double amounts[4][Destinations] = {};
  int slots[4][Destinations];

  OwnedLinks() {
    for (int source = 0; source < 4; ++source) ClearRow(source);
  }
  void ClearRow(int source) {
    for (double& amount : amounts[source]) amount = 0;
    for (int& slot : slots[source]) slot = -1;
  }
};

struct GlobalLinks {
  double mMacroGlobalRoutes[kLinkMacros][kGlobalDestinations] = {};
  double mPerfGlobalRoutes[kLinkPerfSources][kGlobalDestinations] = {};
  OwnedLinks<kGlobalDestinations> lfoToGlobal, arpToGlobal;
  OwnedLinks<kLinkMacros> lfoToMacro, arpToMacro;
};

struct LinkTables {
  BlockLinks blocks[kNumBlocks];
  GlobalLinks global;
};
