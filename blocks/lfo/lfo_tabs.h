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

// Four tabs, one for each LFO of the block. Each can be copied onto any other one. A link is pulled from the
// whole tab; a click on its "L" arms the LFO without showing it.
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

  IRECT LeadsTo(int param) const override;
  IRECT SourceHandle(const LinkSource& source) const override;
  bool IsSourceHandleAt(float x, float y) const override { return LinkAt(x, y) >= 0; }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;

  struct Tab {
    IRECT box, label, copy, link;
  };
  // The one that is shown is wider.
  static Tab LayOut(const IRECT& strip, int tab, int shown);

 private:
  CopiedSection Lfo(int tab) const { return {CopiedSection::kLfo, mBlock, tab}; }
  int TabAt(float x, float y) const;   // -1: none
  int LinkAt(float x, float y) const;  // the tab whose "L" is there
  void Rest(int tab);
  void PaintCopy(IGraphics& g, const IRECT& box, int tab) const;

  // All that the picture depends on.
  struct Shown {
    int tab = 0;
    CopiedSection copied;
    std::optional<LinkSource> inHand;

    bool operator==(const Shown&) const = default;
  };

  BlockServices& mBlocks;
  const int mBlock;
  Shown mShown;
  int mLitCopy = -1, mLitLink = -1;  // the tab whose box the pointer is on
  int mRestsOn = -1;
  int mPressed = -1;  // the tab whose name was pressed: a pull links it
};

}  // namespace blocks
