#pragma once

#include <vector>

#include "blocks/layout/header.h"
#include "controls/card_stack.h"
#include "controls/macro_services.h"
#include "controls/preset_host.h"
#include "effect/velmora_fx.h"
#include "support/news/announcer_manager.h"

namespace velmora_fx {

using namespace controls;

// The strip along the upper edge: master, macros, presets and logo, where the instrument has them.
class EffectHeader {
 public:
  struct Services {
    VelmoraFX& plugin;
    Host& host;
    CardStack& cards;
    MacroServices& macros;
    PresetHost& presets;
    AnnouncerManager& news;
  };
  void Build(IGraphics& graphics, const Services& services);
  void Place(float windowWidth);
  bool HidesMacros() const { return mHidesMacros; }  // some of them: the window is too narrow
  void OnIdle();

 private:
  struct Part {
    IControl* control;
    IRECT box;  // in a wide window
  };
  std::vector<Part> mParts;
  const VelmoraFX* mPlugin = nullptr;
  IControl *mGround = nullptr, *mEdge = nullptr, *mLogo = nullptr, *mMacros = nullptr;
  std::vector<IControl*> mLayersOnly;  // knobs that move nothing else
  bool mHidesMacros = false;
};

}  // namespace velmora_fx
