#pragma once

#include <string_view>

#include "controls/control.h"
#include "controls/frame.h"

namespace controls {

// The smallest button: a framed square with a letter or a sign. It acts when it is let go on it.
class BadgeButton : public Control {
 public:
  BadgeButton(Host& host, const IRECT& box, int param = -1);
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;

 protected:
  virtual void Press(const IMouseMod& mod) = 0;
  // Lit under the pointer, smaller while it is held.
  void PaintBadge(IGraphics& g, const IRECT& box, FrameLook look, std::string_view caption = "") const;

 private:
  void Hold(bool held);
  bool mHeld = false;
};

}  // namespace controls
