/*
 * Works out which of eight blocks feed which, lays the routes out as trees for display and
 * computes edits to them. Sets of blocks are bit masks, with bit b for block b. Questions about
 * routes read TargetsOf, while edits change the sendTo bits and switches of a copy and return it.
 * That lets CanSwap and DropOnto try an edit and compare circles before and after, leaving the
 * caller's routes alone.
 */
#include "instrument/synth/block_routes.h"

#include <utility>

// If blocks 0 and 3 feed block 5, the result for 5 is 1 | 8 = 9.
uint32_t ModulatorsOf(const BlockRoutings& routes, int block) {
  uint32_t modulators = 0;
  for (int b = 0; b < 8; ++b) modulators |= (TargetsOf(routes, b) >> block & 1) << b;
  return modulators;
}

// Adds the targets of all blocks reached until nothing new turns up. With 0 to 1 to 2, the mask
// from 0 grows from 2 to 6 and stays. `from` itself counts only if a route leads back to it.
bool Reaches(const BlockRoutings& routes, int from, int to) {
  uint32_t reached = TargetsOf(routes, from);
  for (uint32_t before = 0; before != reached;) {
    before = reached;
    for (int b = 0; b < 8; ++b) {
      if (before >> b & 1) reached |= TargetsOf(routes, b);
    }
  }
  return reached >> to & 1;
}

// --- Trees

namespace {

class Trees {
 public:
  explicit Trees(const BlockRoutings& routes) : mRoutes(routes) {
    // Must be complete before the first Plant, as Add reads it.
    for (int b = 0; b < 8; ++b) mInCircle |= uint32_t{IsInCircle(routes, b)} << b;
    for (int b = 0; b < 8; ++b) {
      if (!TargetsOf(routes, b) && ModulatorsOf(routes, b)) Plant(b);
    }
    // Circles that feed nobody else have no top. Any block will do.
    for (int b = 0; b < 8; ++b) {
      if (!(mSeen >> b & 1) && TargetsOf(routes, b)) Plant(b);
    }
    // What is left has neither targets nor modulators and becomes a tree of one node.
    for (int b = 0; b < 8; ++b) {
      if (!(mSeen >> b & 1)) Plant(b);
    }
  }
  std::vector<RouteNode> nodes;

 private:
  void Plant(int block) {
    mOpened = 0;
    Add(block, -1, 0, 0);
  }
  // Parents come before their children, and a block appears once under each target it feeds in an
  // opened branch. `above` holds the path from the top, so a circle of 0 and 1 ends as 0 with
  // child 1.
  void Add(int block, int parent, int depth, uint32_t above) {
    const int place = static_cast<int>(nodes.size());
    nodes.push_back({block, parent, depth});
    mSeen |= 1u << block;
    // A block of a circle shows its modulators only once per tree, which keeps entangled circles
    // from multiplying; later nodes of it stay bare.
    if (mOpened >> block & 1) return;
    mOpened |= mInCircle & 1u << block;
    above |= 1u << block;
    const uint32_t modulators = ModulatorsOf(mRoutes, block) & ~above;
    for (int b = 0; b < 8; ++b) {
      if (modulators >> b & 1) Add(b, place, depth + 1, above);
    }
  }

  const BlockRoutings& mRoutes;
  uint32_t mInCircle = 0;
  uint32_t mSeen = 0;    // in any tree
  uint32_t mOpened = 0;  // those of circles, in this one
};

}  // namespace

std::vector<RouteNode> RouteTrees(const BlockRoutings& routes) {
  return Trees(routes).nodes;
}

// --- Edits

BlockRoutings Feeding(BlockRoutings routes, int source, int target, bool alone) {
  BlockRouting& routing = routes[static_cast<size_t>(source)];
  routing.sendTo = (alone ? 0 : routing.sendTo) | 1u << target;
  // A route without any kind of modulation would do nothing, so one is chosen; existing choices
  // stay.
  if (!routing.dfm && !routing.afm && !routing.am && !routing.blend) routing.dfm = true;
  routing.on = true;
  return routes;
}

BlockRoutings NotFeeding(BlockRoutings routes, int source, int target) {
  uint32_t& sendTo = routes[static_cast<size_t>(source)].sendTo;
  sendTo = target < 0 ? 0 : sendTo & ~(1u << target);
  return routes;
}

BlockRoutings Swapped(BlockRoutings routes, int modulator, int carrier) {
  BlockRouting &a = routes[static_cast<size_t>(modulator)], &b = routes[static_cast<size_t>(carrier)];
  // Only this one route turns round; other targets of both blocks stay, but now get the exchanged
  // switches.
  a.sendTo &= ~(1u << carrier);
  b.sendTo |= 1u << modulator;
  std::swap(a.dfm, b.dfm);
  std::swap(a.afm, b.afm);
  std::swap(a.am, b.am);
  std::swap(a.blend, b.blend);
  b.on |= a.on;
  return routes;
}

BlockRoutings Copied(BlockRoutings routes, int from, int to) {
  // Read before `to` is overwritten, which may itself feed `from`.
  const uint32_t modulators = ModulatorsOf(routes, from);
  routes[static_cast<size_t>(to)] = routes[static_cast<size_t>(from)];
  for (int b = 0; b < 8; ++b) {
    uint32_t& sendTo = routes[static_cast<size_t>(b)].sendTo;
    if (b == to) {
      // If `from` fed `to`, the copied bit would make `to` feed itself.
      sendTo &= ~(1u << to);
    } else if (modulators >> b & 1) {
      sendTo |= 1u << to;
    }
  }
  return routes;
}

// Blocks that were in a circle before don't count, so a new route among them alone gives 0.
uint32_t BroughtIntoCircle(const BlockRoutings& before, const BlockRoutings& after) {
  uint32_t brought = 0;
  for (int b = 0; b < 8; ++b) brought |= uint32_t{IsInCircle(after, b) && !IsInCircle(before, b)} << b;
  return brought;
}

BlockRoutings WithoutNewCircles(const BlockRoutings& before, const BlockRoutings& after) {
  BlockRoutings routes = after;
  // Starts from the routes present in both, then tries those of `after` singly. Lower numbers win:
  // if 0 to 1 and 1 to 0 are both new, the first stays and the second is refused.
  for (int b = 0; b < 8; ++b) routes[static_cast<size_t>(b)].sendTo &= TargetsOf(before, b);
  for (int b = 0; b < 8; ++b) {
    for (int target = 0; target < 8; ++target) {
      BlockRoutings more = routes;
      more[static_cast<size_t>(b)].sendTo |= after[static_cast<size_t>(b)].sendTo & 1u << target;
      if (!BroughtIntoCircle(before, more)) routes = more;
    }
  }
  return routes;
}

// Switches that change hands can wake up routes that slept.
bool CanSwap(const BlockRoutings& routes, int modulator, int carrier) {
  if (!(TargetsOf(routes, modulator) >> carrier & 1)) return false;
  return !BroughtIntoCircle(routes, Swapped(routes, modulator, carrier));
}

RouteDrop DropOnto(const BlockRoutings& routes, int source, int target, bool leftHalf) {
  const uint32_t targets = TargetsOf(routes, source);
  // A source without targets always counts as alone, so its first route is reported as kReplaces
  // on either half.
  const bool alone = !targets || !leftHalf;
  if (source == target || BroughtIntoCircle(routes, Feeding(routes, source, target, alone)))
    return RouteDrop::kCircle;
  if (targets == 1u << target || (!alone && targets >> target & 1)) return RouteDrop::kNothing;
  return alone ? RouteDrop::kReplaces : RouteDrop::kAdds;
}
