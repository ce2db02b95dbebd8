#pragma once

#include <functional>
#include <string>

#include "controls/control.h"

namespace controls {

// A button that stays down, with a lamp beside it where there is room.
class ToggleControl : public Control {
 public:
  static constexpr float kLamp = 20;  // what the lamp takes at the right

  struct Looks {
    std::string off, on;
    bool lamp = true;
    float textSize = 14;
  };
  ToggleControl(Host& host, const IRECT& box, int param, Looks looks);
  // The lamp may tell of another parameter than the one that is switched.
  void SetLampParam(int param);
  // For switches without a parameter: decides what a press does.
  void SetPress(std::function<void(bool on)> press) { mPress = std::move(press); }

  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  Looks mLooks;
  std::function<void(bool on)> mPress;
};

}  // namespace controls
