#pragma once

#include <string>
#include <vector>

#include "framework/graphics/control.h"

namespace iplug::igraphics {

// Tells what the pointer rests on, a moment after it came to rest.
class Tooltip : public IControl {
 public:
  Tooltip();
  // Before each frame: what the pointer is over now, null for nothing, and where.
  void Follow(const IControl* hovered, float x, float y);
  void Draw(IGraphics& g) override;

 private:
  const IControl* mOver = nullptr;
  float mX = 0, mY = 0;
  double mSince = 0;
  float mZoom = 1;
  std::vector<std::string> mLines;
};

}  // namespace iplug::igraphics
