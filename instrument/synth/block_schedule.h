#pragma once

#include <array>
#include <cstdint>

// Which blocks modulate which, and the order that follows from it. Bit k of a mask is block k.

struct BlockRouting {
  bool on = false;
  uint32_t sendTo = 0;
  bool dfm = false, afm = false, am = false;
  bool blend = false;         // "Blend" is above 0, or a performance source can raise it
  uint32_t outputsUsed = 0;   // blocks whose output modulates a parameter of this one
  uint32_t macroSources = 0;  // blocks whose LFOs move a macro that modulates this one
};
using BlockRoutings = std::array<BlockRouting, 8>;

// The one answer to whether a block feeds another one. A block can't feed itself.
inline bool IsBlockModulator(const BlockRouting& routing, int block) {
  const uint32_t others = routing.sendTo & 0xFF & ~(1u << block);
  return others && (routing.dfm || routing.afm || routing.am || routing.blend);
}

struct BlockLevel {
  int count = 0;
  std::array<int, 8> blocks{};  // ascending
};

// Blocks of one level don't need each other. Every block that is on has its place, in a circle too.
struct BlockSchedule {
  int levelCount = 0;
  std::array<BlockLevel, 8> levels;
};

BlockSchedule BuildOSCDAGSchedule(const BlockRoutings& routings);
