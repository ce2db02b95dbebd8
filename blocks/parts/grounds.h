#pragma once

#include "blocks/services/block_services.h"
#include "controls/control.h"

// What lies under and over the controls of a block. None of it takes the pointer.
namespace blocks {

using namespace controls;

// The panel of a section, or the header over it. Its colour tells whether the block feeds another one.
class BlockGround final : public Control {
 public:
  enum Part { kPanel, kHeader };
  BlockGround(Host& host, const BlockServices& blocks, const IRECT& box, int block, Part part);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool IsOpaque() const override { return true; }

 private:
  const BlockServices& mBlocks;
  int mBlock;
  Part mPart;
  bool mHasKeys = true;
};

// Darkens a section while its block is off, or another one plays solo or has the keys for itself.
class DimmingOverlay final : public Control {
 public:
  DimmingOverlay(Host& host, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  int mBlock;
  bool mHasKeys = true;
};

// Marks where a copied section can be put down.
class HighlightControl final : public Control {
 public:
  HighlightControl(Host& host, const BlockServices& blocks, const IRECT& box, int block,
                   CopiedSection::Kind kind);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  bool Takes(const CopiedSection& copied) const;

  const BlockServices& mBlocks;
  int mBlock;
  CopiedSection::Kind mKind;
  bool mShown = false;
};

}  // namespace blocks
