#pragma once

#include "framework/graphics/graphics.h"

namespace editor {

// The window's edges flash red when all notes are ended.
class PanicFlashOverlay final : public iplug::igraphics::IControl {
 public:
  explicit PanicFlashOverlay(const iplug::igraphics::IRECT& window);
  void Trigger();
  void Draw(iplug::igraphics::IGraphics& g) override;
  bool IsHit(float, float) const override { return false; }
};

}  // namespace editor
