#pragma once

#include "controls/host.h"

namespace blocks {

class PluginScrollControl;

// What a controls' host says of the canvas, the same in both products.
class CanvasHost : public controls::Host {
 public:
  void SetCanvas(PluginScrollControl* canvas) { mCanvas = canvas; }  // null: none is seen

  bool IsOpenGround(float x, float y) const override;
  void TurnWheel(float x, float y, const iplug::igraphics::IMouseMod& mod, float d) override;
  void PanCanvas(float x, float y) override;
  void PullCanvas(float dX, float dY) override;
  void CarryOverCanvas(float x, float y) override;
  void EndCarry() override;
  iplug::igraphics::IRECT EdgeTowards(const controls::Control& control) const override;
  void ShowBlock(int block) override;

 protected:
  PluginScrollControl* mCanvas = nullptr;
};

}  // namespace blocks
