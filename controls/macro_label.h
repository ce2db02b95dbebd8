#pragma once

#include "controls/control.h"
#include "controls/macro_services.h"

namespace controls {

// The name over a macro's knob. A click lets it be typed anew.
class MacroLabelControl final : public Control {
 public:
  MacroLabelControl(Host& host, MacroServices& macros, const IRECT& box, int macro);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;

 private:
  MacroServices& mMacros;
  int mMacro;
  std::string mName;  // as it is drawn
};

}  // namespace controls
