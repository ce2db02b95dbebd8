#pragma once

#include "blocks/services/services.h"
#include "controls/control.h"
#include "framework/graphics/popup_menu.h"

namespace blocks {

using namespace controls;

// Which blocks this one feeds. It glows while they take it up.
class MultiTargetMenuControl final : public Control {
 public:
  MultiTargetMenuControl(const Services& services, const IRECT& box, int block, int param);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  // A route is heard when it is chosen: one that comes and goes with the pointer tells nothing.
  void OnPopupMenuPreview(IPopupMenu*, int) override {}

 private:
  int Targets() const;  // a bit for each block
  BlockRoutings With(BlockRoutings routes, int target) const;

  const BlockServices& mBlocks;
  CardStack& mCards;
  int mBlock;
  bool mShownActive = false;
  IPopupMenu mMenu;
};

}  // namespace blocks
