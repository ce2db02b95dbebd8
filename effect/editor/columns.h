#pragma once

#include "blocks/canvas/scroll_control.h"
#include "blocks/services/services.h"
#include "effect/editor/effect_blocks.h"
#include "effect/editor/effect_waves.h"

namespace velmora_fx {

using namespace controls;

// The eight layers, side by side on a canvas, with the controls that the instrument's blocks have. The board
// covers them; while it does, they cost nothing.
class LayerColumns {
 public:
  LayerColumns(VelmoraFX& plugin, Host& host, CardStack& cards);

  void Build(IGraphics& graphics);
  void Place(const IRECT& area);
  void Show(bool show);
  void OnIdle();  // another sound may show other pages
  void OnNewSound() { mBlocks.copied = {}; }
  const blocks::Services& Services() const { return mServices; }
  bool IsShown() const { return mIsShown; }
  blocks::PluginScrollControl& Canvas() const { return *mCanvas; }

 private:
  using Pages = std::array<Page, kNumBlocks>;
  Pages ShownPages() const;
  bool ShowsPage(int block, Page page) const;
  void PlacePages();

  EffectBlocks mBlocks;
  EffectWaves mWaves;
  const blocks::Services mServices;
  blocks::PluginScrollControl* mCanvas = nullptr;
  std::vector<IControl*> mThumbs;
  Pages mPages{};
  bool mIsShown = false;
};

}  // namespace velmora_fx
