/*
 * Turns the routes into card boxes, connecting lines and swap buttons, and finds what lies under a
 * point. Layout first measures the trees from the leaves up, then places them from the roots down,
 * each parent centred above its children. The resulting OscPlaces holds plain coordinates, and its
 * At tests swap buttons first, then a card's badge and lamp, then the rows of an open card, and
 * last the card itself.
 */
#include "editor/routing/osc_places.h"

#include <algorithm>

namespace editor {
namespace {

// The open height must hold all nine rows of OscCard::Row: the last begins at 31 + 8 * 26 = 239
// and ends at 262, which leaves 9 below it.
constexpr float kFoldedWidth = 156, kFoldedHeight = 56, kOpenWidth = 176, kOpenHeight = 271;
constexpr float kBetweenTrees = 18, kBetweenSiblings = 16, kToChildren = 30, kToBus = 7;

class Layout {
 public:
  // Going backwards, the children's widths are ready when their parent needs them. Two folded
  // children take 156 + 16 + 156 = 328, so a folded parent gets 328 and not 156.
  Layout(const BlockRoutings& routes, uint32_t open)
      : mRoutes(routes), mNodes(RouteTrees(routes)), mOpen(open), mWidths(mNodes.size()) {
    // Those below come later in the list.
    for (size_t i = mNodes.size(); i-- > 0;) {
      const float children = ChildrenWidth(i);
      mWidths[i] = std::max(IsOpen(i) ? kOpenWidth : kFoldedWidth, children);
    }
  }

  // Places the roots from left to right; Place brings in all below them. The result is moved out,
  // so a Layout can be used only once.
  OscPlaces At(float x, float y) {
    const float left = x;
    for (size_t i = 0; i < mNodes.size(); ++i) {
      if (mNodes[i].parent >= 0) continue;
      Place(i, x, y);
      x += mWidths[i] + kBetweenTrees;
    }
    // The loop adds a gap after the last tree too, which is taken off again.
    mPlaces.width = x - kBetweenTrees - left;
    for (const OscCard& card : mPlaces.cards) mPlaces.height = std::max(mPlaces.height, card.box.B - y);
    return std::move(mPlaces);
  }

 private:
  bool IsOpen(size_t node) const { return mOpen >> mNodes[node].block & 1; }
  // Relies on a node's whole subtree following it directly in the list: the scan ends at the first
  // node that is not deeper. Grandchildren are passed over by the parent check.
  std::vector<size_t> Children(size_t node) const {
    std::vector<size_t> children;
    for (size_t i = node + 1; i < mNodes.size() && mNodes[i].depth > mNodes[node].depth; ++i) {
      if (mNodes[i].parent == static_cast<int>(node)) children.push_back(i);
    }
    return children;
  }
  float ChildrenWidth(size_t node) const {
    // Starts one gap below zero, as each child adds a gap. A leaf gets -16, which never wins
    // against its own card's width.
    float width = -kBetweenSiblings;
    for (const size_t child : Children(node)) width += mWidths[child] + kBetweenSiblings;
    return width;
  }

  // Cards keep the order of the nodes.
  void Place(size_t node, float x, float y) {
    const int block = mNodes[node].block;
    const int parent = mNodes[node].parent < 0 ? -1 : mNodes[static_cast<size_t>(mNodes[node].parent)].block;
    const float width = IsOpen(node) ? kOpenWidth : kFoldedWidth;
    // Centres the card in its subtree: a folded card over a width of 328 starts at x + 86.
    const IRECT box =
        IRECT::Sized(x + (mWidths[node] - width) / 2, y, width, IsOpen(node) ? kOpenHeight : kFoldedHeight);
    mPlaces.cards.push_back({block, parent, IsOpen(node), box});
    const std::vector<size_t> children = Children(node);
    if (children.empty()) return;

    // True when this block feeds no other, so the lines below it lead to the end of a chain.
    const bool toCarrier = !TargetsOf(mRoutes, block);
    const float top = box.B + kToChildren, bus = box.B + kToBus, middle = box.MidX();
    float left = x + (mWidths[node] - ChildrenWidth(node)) / 2;
    const auto line = [&](float x1, float y1, float x2, float y2) {
      mPlaces.lines.push_back({x1, y1, x2, y2, toCarrier});
    };
    if (children.size() > 1) {
      // With several children a short stem leads to a crossbar from the first child's middle to
      // the last one's. For two folded children that is x + 78 to x + 250. A single child lies
      // right below its parent and needs one straight line.
      line(middle, box.B, middle, bus);
      line(left + mWidths[children.front()] / 2, bus,
           left + ChildrenWidth(node) - mWidths[children.back()] / 2, bus);
    }
    for (const size_t child : children) {
      const float at = left + mWidths[child] / 2;
      line(at, children.size() > 1 ? bus : box.B, at, top);
      // The index the child's card is about to get, so this must be read before Place adds it.
      const int card = static_cast<int>(mPlaces.cards.size());
      // The button sits in the gap of 30 between the cards, from 8 to 25 below the parent. Even
      // grown by 2 in At it touches neither card.
      if (CanSwap(mRoutes, mNodes[child].block, block))
        mPlaces.swaps.push_back({card, {at - 16, top - 22, at + 16, top - 5}});
      Place(child, left, top);
      left += mWidths[child] + kBetweenSiblings;
    }
  }

  const BlockRoutings& mRoutes;
  // Must be declared before mWidths, which takes its size from it: members are initialized in the
  // order of declaration.
  const std::vector<RouteNode> mNodes;
  const uint32_t mOpen;
  std::vector<float> mWidths;  // of each node with all below it
  OscPlaces mPlaces;
};

}  // namespace

OscPlaces PlaceOscillators(const BlockRoutings& routes, uint32_t open, float x, float y) {
  return Layout(routes, open).At(x, y);
}

int OscPlaces::CardAt(float x, float y) const {
  for (size_t i = 0; i < cards.size(); ++i) {
    if (cards[i].box.Contains(x, y)) return static_cast<int>(i);
  }
  return -1;
}

OscTarget OscPlaces::At(float x, float y) const {
  for (const Swap& swap : swaps) {
    if (swap.box.Grown(2).Contains(x, y)) return {OscTarget::kSwap, swap.card, 0, swap.box};
  }
  const int at = CardAt(x, y);
  if (at < 0) return {};
  const OscCard& card = cards[static_cast<size_t>(at)];
  // Badge and lamp work on folded cards too, so they are tested before the rows.
  if (card.Badge().Contains(x, y)) return {OscTarget::kBadge, at, 0, card.Badge()};
  if (card.Lamp().Contains(x, y)) return {OscTarget::kLamp, at, 0, card.Lamp()};
  if (card.isOpen) {
    // Rows 0 to 8: the wave, four sliders, four modulations. At 90 below the card's top, row 2 is
    // hit (83 to 106), which is slider index 1, the octave.
    for (int row = 0; row < kModulationRows + 4; ++row) {
      const IRECT box = card.Row(row), turned{box.L + 36, box.T, box.R, box.B};
      if (!box.Contains(x, y)) continue;  // names and gaps belong to what stands beside them
      if (row >= kModulationRows) {
        const IRECT button{box.L, box.T, box.L + 50, box.B}, gain{box.L + 55, box.T, box.R, box.B};
        // The 5 pixels between button and gain count as the button, though the box handed back is
        // only the button's own.
        return x < gain.L ? OscTarget{OscTarget::kModulation, at, row - kModulationRows, button}
                          : OscTarget{OscTarget::kGain, at, row - kModulationRows, gain};
      }
      return row == kWaveRow ? OscTarget{OscTarget::kWave, at, 0, turned}
                             : OscTarget{OscTarget::kSlider, at, row - kSliderRows, turned};
    }
  }
  return {OscTarget::kCard, at, 0, card.box};
}

}  // namespace editor
