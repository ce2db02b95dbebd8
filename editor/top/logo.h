#pragma once

#include "controls/control.h"

namespace editor {

using namespace controls;

// The instrument's name under its eight oscillators, with the version.
class SynthLogoControl final : public Control {
 public:
  SynthLogoControl(Host& host, const IRECT& box);
  void Paint(IGraphics& g, const IRECT& box) override;
};

}  // namespace editor
