#pragma once

#include "controls/control.h"
#include "editor/services/block_services.h"

namespace editor {

using namespace controls;

class PluginScrollControl;

// The strips at the edges of the canvas: a tab for each block, with lines that show who feeds whom, and one
// for each section. The canvas itself takes the presses.
class NavigationTabs final : public Control {
 public:
  NavigationTabs(Host& host, const BlockServices& blocks, const PluginScrollControl& canvas);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  struct State {  // what a change of the canvas changes here
    IRECT blocks, sections;
    int block = -1, section = -1;
    Hovered hovered;
    bool operator==(const State&) const = default;
  };
  enum Param { kOn, kSolo, kSendTo, kDFM, kAFM, kAM, kBlend, kParams };

  State Now() const;
  double Of(int block, Param param) const { return GetValue(block * kParams + param); }
  bool Sounds(int block) const;
  void PaintBlock(IGraphics& g, const IRECT& cell, int block);
  void PaintLines(IGraphics& g);
  void PaintSection(IGraphics& g, const IRECT& cell, int section);

  const BlockServices& mBlocks;
  const PluginScrollControl& mCanvas;
  State mState;
};

}  // namespace editor
