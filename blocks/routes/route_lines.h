#pragma once

#include <vector>

#include "blocks/parts/block_control.h"
#include "blocks/services/block_services.h"

namespace blocks {

// A line from one block's targets to another block, along the canvas below the headers. Places are counted
// from the canvas' left edge.
struct RouteLine {
  int modulator = 0, carrier = 0;
  float from = 0, to = 0, y = 0;  // it runs along y, and comes up to the menu of the carrier
  float button = -1;              // the middle of the one that exchanges both; -1: there is none
};
std::vector<RouteLine> LayOutRoutes(const BlockRoutings& routes, const BlockServices& blocks);

// What of these lines lies over one block's column. A press on a button exchanges modulator and carrier.
class RouteLines final : public BlockControl {
 public:
  static constexpr IRECT kBox{-10, 207, 530, 227};  // in a column, between header and captions

  RouteLines(Host& host, BlockServices& blocks, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override { return ButtonAt(box, x, y) >= 0; }
  std::string HintAt(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  float Left(const IRECT& box) const;  // of the canvas
  int ButtonAt(const IRECT& box, float x, float y) const;
  void PaintButton(IGraphics& g, float x, float y, bool lit) const;

  BlockServices& mBlocks;
  BlockRoutings mRoutes;  // as the lines show them
  std::vector<RouteLine> mLines;
  int mLit = -1;
};

}  // namespace blocks
