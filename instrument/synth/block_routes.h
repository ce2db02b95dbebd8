#pragma once

#include <cstddef>
#include <vector>

#include "instrument/synth/block_schedule.h"

// Who shapes whom, as one sees and edits it. Pure functions: an edit gives the routes as they would be.

inline bool operator==(const BlockRouting& a, const BlockRouting& b) {
  return a.on == b.on && a.sendTo == b.sendTo && a.dfm == b.dfm && a.afm == b.afm && a.am == b.am &&
         a.blend == b.blend;
}

// The blocks that this one feeds, bit by bit.
inline uint32_t TargetsOf(const BlockRoutings& routes, int block) {
  const BlockRouting& routing = routes[static_cast<size_t>(block)];
  return IsBlockModulator(routing, block) ? routing.sendTo & 0xFF & ~(1u << block) : 0;
}
uint32_t ModulatorsOf(const BlockRoutings& routes, int block);
// Over any number of others. A block reaches itself when it lies in a circle.
bool Reaches(const BlockRoutings& routes, int from, int to);

// --- Trees: a block with those that feed it below, each of them with its own below. One that feeds two
// others hangs below both.
struct RouteNode {
  int block = 0;
  int parent = -1;  // its place in the list; -1: the top of a tree
  int depth = 0;
};
// From the top down, each node before those below it. A circle ends where it meets itself, and what feeds one
// of its blocks is listed once in each tree: eight that all feed each other would have thousands of ways.
std::vector<RouteNode> RouteTrees(const BlockRoutings& routes);

// --- Edits. A block that begins to feed another one is switched on, and gets "DFM" when nothing else is on.
BlockRoutings Feeding(BlockRoutings routes, int source, int target, bool alone);
BlockRoutings NotFeeding(BlockRoutings routes, int source, int target);  // -1: nobody any more
// Modulator and carrier exchange their roles, and the switches that belong to these.
BlockRoutings Swapped(BlockRoutings routes, int modulator, int carrier);
// `to` becomes a copy of `from`: it shapes the same blocks, and the same ones shape it.
BlockRoutings Copied(BlockRoutings routes, int from, int to);

// Blocks in a circle wait for each other, and are silent.
inline bool IsInCircle(const BlockRoutings& routes, int block) {
  return Reaches(routes, block, block);
}
// The blocks that an edit would bring into a circle, bit by bit, from the routes before and after it: 0 when
// it silences nobody. Those that lay in one before don't count. Ask it before any edit, also of a switch: a
// block that begins to feed others wakes up all routes that it has.
uint32_t BroughtIntoCircle(const BlockRoutings& before, const BlockRoutings& after);
bool CanSwap(const BlockRoutings& routes, int modulator, int carrier);
// The edit without those new routes that would close a circle.
BlockRoutings WithoutNewCircles(const BlockRoutings& before, const BlockRoutings& after);

// --- What a block does that is dropped onto another one
enum class RouteDrop {
  kNothing,  // it is there already
  kCircle,   // it can't
  kAdds,     // it feeds that one too
  kReplaces  // it feeds that one and no other
};
// Who feeds nobody yet has nothing to add to: both halves of the target mean the same.
RouteDrop DropOnto(const BlockRoutings& routes, int source, int target, bool leftHalf);
