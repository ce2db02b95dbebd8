#pragma once

#include <array>

#include "controls/cards/strip_card.h"
#include "controls/macro_services.h"

namespace controls {

// The eight macros, for windows whose top panel has no room for them.
class MacroOverlay final : public StripCard {
 public:
  MacroOverlay(Host& host, MacroServices& macros) : StripCard(host), mMacros(macros) {}
  static float HeightFor(float width);  // of the window

  std::string HintAt(float x, float y) const override;
  void OnAttached() override;
  void OnResize() override;

 private:
  struct Macro {
    IControl *knob = nullptr, *name = nullptr, *link = nullptr;
  };
  MacroServices& mMacros;
  std::array<Macro, 8> mParts;
};

}  // namespace controls
