#pragma once

#include <array>

#include "blocks/parts/block_control.h"
#include "blocks/services/block_services.h"
#include "framework/graphics/popup_menu.h"

namespace blocks {

// The ways to combine sounds, and the choice of one for a block. What the menu rests on is heard.
class BlendMenu {
 public:
  BlendMenu(const Host& host, const BlockServices& blocks, int block)
      : mHost(host), mBlocks(blocks), mBlock(block) {}

  // With `all`, a choice reaches all eight blocks. `from` is where it opens, on the window.
  IPopupMenu& Open(IGraphics& window, bool all, const IRECT& from);
  void Try(const IPopupMenu::Item& item);
  void Take(const IPopupMenu::Item& item);
  void PutBack();  // to each block its own

 private:
  struct Mode {
    double blend = 0, spectral = 0;  // normalized
  };
  void Send(int block, int param, double value);
  void Put(const IPopupMenu::Item& item);

  const Host& mHost;
  const BlockServices& mBlocks;
  const int mBlock;
  IGraphics* mWindow = nullptr;
  Plugin* mPlugin = nullptr;
  bool mAll = false;
  IRECT mFrom;
  BlockRoutings mRoutes;  // before anything was tried, and with a blend
  BlockRoutings mBlended;
  std::array<Mode, kNumBlocks> mBefore;
  IPopupMenu mMenu;
};

// Where a mode is shown, moved by its links: "Scrn".
const char* BlendName(double mode, int spectral);

// In the header of a block: its mode, and the menu of all.
class BlendModeButton final : public BlockControl {
 public:
  BlendModeButton(Host& host, const BlockServices& blocks, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  int TakesLink(float, float) const override { return GetParamIdx(); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuPreview(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuPreviewCancel(int valIdx) override { mMenu.PutBack(); }

 private:
  const BlockServices& mBlocks;
  BlendMenu mMenu;
  double mMoved = 0;                // by links, in modes
  std::array<double, 2> mTurned{};  // what the wheel has turned beyond its last notch; with Shift
  double mTurnedAt = 0;
};

}  // namespace blocks
