#pragma once

#include "blocks/services/block_services.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// The ground of the LFO section, in the colour of the LFO that is shown.
class LFOContainer final : public Control {
 public:
  LFOContainer(Host& host, const BlockServices& blocks, const IRECT& box, int block)
      : Control(host, box), mBlocks(blocks), mBlock(block) {
    SetIgnoreMouse(true);
  }
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool IsOpaque() const override { return true; }

 private:
  const BlockServices& mBlocks;
  const int mBlock;
  int mShown = 0;
};

// Four tabs, one for each LFO of the block. Each can be copied onto any other one.
class LFOTabSelector final : public Control {
 public:
  LFOTabSelector(Host& host, BlockServices& blocks, const IRECT& box, int block)
      : Control(host, box), mBlocks(blocks), mBlock(block) {
    SetDblAsSingleClick(true);
  }
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

  struct Tab {
    IRECT box, label, copy;
  };
  // The one that is shown is wider.
  static Tab LayOut(const IRECT& strip, int tab, int shown);

 private:
  CopiedSection Lfo(int tab) const { return {CopiedSection::kLfo, mBlock, tab}; }
  void PaintCopy(IGraphics& g, const IRECT& box, int tab) const;

  // All that the picture depends on.
  struct Shown {
    int tab = 0;
    CopiedSection copied;

    bool operator==(const Shown&) const = default;
  };

  BlockServices& mBlocks;
  const int mBlock;
  Shown mShown;
  int mLitCopy = -1;  // the tab whose copy box the pointer is on
};

}  // namespace blocks
