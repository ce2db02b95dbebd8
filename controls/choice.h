#pragma once

#include <string>

#include "controls/control.h"
#include "framework/graphics/popup_menu.h"

namespace controls {

// One value of a parameter that has few: lit while it is the one.
class ChoiceButton final : public Control {
 public:
  ChoiceButton(Host& host, const IRECT& box, int param, int choice, std::string caption);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  double Normalized() const;
  int mChoice;
  std::string mCaption;
};

// All values of a parameter in a menu. What the pointer rests on there can be heard.
class ChoiceMenu final : public Control {
 public:
  ChoiceMenu(Host& host, const IRECT& box, int param);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  IPopupMenu mMenu;
};

}  // namespace controls
