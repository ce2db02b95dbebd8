#pragma once

#include "blocks/canvas/scroll_control.h"
#include "blocks/services/block_services.h"
#include "controls/control.h"

// The strips at the edges of the canvas. The canvas places them and takes their presses.
namespace blocks {

using namespace controls;

// A tab for each block, with lines over them that show who feeds whom.
class BlockTabs final : public Control {
 public:
  struct Colors {
    IColor fill, outline, text = COLOR_WHITE;
  };
  BlockTabs(Host& host, const BlockServices& blocks, const PluginScrollControl& canvas);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  enum Param { kOn, kSolo, kSendTo, kDFM, kAFM, kAM, kBlend, kParams };

  bool Is(int block, Param param) const { return GetValue(block * kParams + param) >= 0.5; }
  bool Sounds(int block) const;
  Colors ColorsOf(int block) const;
  void PaintTab(IGraphics& g, const IRECT& tab, int block);
  void PaintName(IGraphics& g, const IRECT& tab, int block);
  void PaintLines(IGraphics& g, const IRECT& strip);

  const BlockServices& mBlocks;
  const PluginScrollControl& mCanvas;
  PluginScrollControl::Thumb mThumb;
  int mCurrent = -1, mHovered = -1;
  uint8_t mFocused = 0xFF;  // blocks that keys play
};

// A tab for each section of a block.
class SectionTabs final : public Control {
 public:
  SectionTabs(Host& host, const PluginScrollControl& canvas);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  void PaintTab(IGraphics& g, const IRECT& tab, int section);
  void PaintName(IGraphics& g, const IRECT& tab, int section);

  const PluginScrollControl& mCanvas;
  PluginScrollControl::Thumb mThumb;
  int mCurrent = -1, mHovered = -1;
};

}  // namespace blocks
