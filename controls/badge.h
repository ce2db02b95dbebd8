#pragma once

#include <string_view>

#include "controls/control.h"

namespace controls {

// The look of the smallest buttons: a square with a letter or a sign.
struct BadgeLook {
  IColor face, frame, text = COLOR_WHITE;
  bool hovered = false, pressed = false;
};
void DrawBadge(Painter& g, const IRECT& box, const BadgeLook& badge, std::string_view caption = "");

// A small button that acts when it is let go on it.
class BadgeButton : public Control {
 public:
  BadgeButton(Host& host, const IRECT& box, int param = -1);
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;

 protected:
  virtual void Press(const IMouseMod& mod) = 0;
  bool IsHeld() const { return mHeld; }

 private:
  void Hold(bool held);
  bool mHeld = false;
};

}  // namespace controls
