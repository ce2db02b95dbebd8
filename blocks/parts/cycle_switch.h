#pragma once

#include <vector>

#include "controls/toggle.h"

namespace blocks {

using namespace controls;

// A switch with more than two places: each click leads to the next one, and its face tells which it is.
class CycleSwitch final : public ToggleControl {
 public:
  CycleSwitch(Host& host, const IRECT& box, int param, std::vector<std::string> captions);
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Paint(IGraphics& g, const IRECT& box) override;

 private:
  size_t Place() const;
  const std::vector<std::string> mCaptions;
};

}  // namespace blocks
