#pragma once

#include <functional>
#include <string>

#include "controls/control.h"

namespace controls {

// A button that does something. It can't be pressed while there is nothing to do.
class ActionButton final : public Control {
 public:
  ActionButton(Host& host, const IRECT& box, std::string caption, std::function<void()> press,
               std::function<bool()> canPress = nullptr);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool IsDirty() override;

 private:
  std::string mCaption;
  std::function<void()> mPress;
  std::function<bool()> mCanPress;
  bool mHeld = false;
};

}  // namespace controls
