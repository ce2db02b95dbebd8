#pragma once

#include "blocks/services/services.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// Which blocks play this one's arpeggio on their own keys. A block that follows another one can't lead.
class ArpLinkMatrixControl final : public Control {
 public:
  ArpLinkMatrixControl(const Services& services, const IRECT& box, int block)
      : Control(services.host, box), mBlocks(services.blocks), mBlock(block) {
    SetDblAsSingleClick(true);
  }
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;
  bool IsArpLinkMatrixControl() const override { return true; }

 private:
  int CellAt(float x, float y) const;  // -1: none

  BlockServices& mBlocks;
  const int mBlock;
  std::array<int, kNumBlocks> mLeaders{};  // as drawn
  int mHovered = -1;
};

}  // namespace blocks
