#pragma once

#include "effect/editor/columns.h"
#include "effect/editor/effect_host.h"
#include "effect/editor/effect_macros.h"
#include "effect/editor/effect_pedals.h"
#include "effect/editor/effect_presets.h"
#include "effect/editor/effect_window.h"
#include "effect/editor/header.h"

namespace controls {
class MacroOverlay;
class ModIntensityOverlay;
}  // namespace controls

namespace velmora_fx {

// What fills the effect's window, from opening to closing. [UI thread]
class Editor final {
 public:
  Editor(VelmoraFX& plugin, IGraphics& graphics);
  ~Editor();

  void Layout();
  void OnOpened() {}
  void OnClosing();  // the controls still exist

 private:
  void Build();
  void LetGo();
  bool OnKey(const IKeyPress& key);
  void FinishEdits();
  void OnNewSound();
  void OnIdle();

  VelmoraFX& mPlugin;
  bool mIsHeard = true;  // by the plug-in
  IGraphics& mGraphics;
  EffectHost mHost;
  CardStack mCards;
  EffectMacros mMacros;
  EffectPresets mPresets;
  EffectPedals mPedals;
  LayerColumns mColumns;
  EffectWindow mWindow;
  AnnouncerManager& mNews;
  EffectHeader mHeader;
  IControl *mGround = nullptr, *mScale = nullptr, *mCorner = nullptr, *mReadout = nullptr;
  Card* mBoard = nullptr;
  ModIntensityOverlay* mDepths = nullptr;
  MacroOverlay* mMacroStrip = nullptr;
  std::vector<IControl*> mLayers;  // over all of the window
};

}  // namespace velmora_fx
