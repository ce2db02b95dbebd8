#pragma once

#include "framework/graphics/control.h"

namespace editor {

// Stands where a picture was dropped, while it is on its way from the web.
class FetchSign final : public iplug::igraphics::IControl {
 public:
  FetchSign() : IControl({}) {
    SetIgnoreMouse(true);
    Hide(true);
  }
  void ShowAt(float x, float y);  // -1, -1: in the window's middle
  void Draw(iplug::igraphics::IGraphics& g) override;
};

}  // namespace editor
