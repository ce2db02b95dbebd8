#pragma once

#include <array>

#include "blocks/parts/block_control.h"
#include "framework/graphics/popup_menu.h"

namespace blocks {

// The ways to combine sounds, and the choice of one for a block. What the menu rests on is heard.
class BlendMenu {
 public:
  BlendMenu(const Host& host, int block) : mHost(host), mBlock(block) {}

  // With `all`, a choice reaches all eight blocks.
  IPopupMenu& Open(Plugin& plugin, bool all);
  void Try(const IPopupMenu::Item& item);
  void Take(const IPopupMenu::Item& item);
  void PutBack();  // to each block its own

 private:
  struct Mode {
    double blend = 0, spectral = 0;  // normalized
  };
  void Send(int block, int param, double value);
  void Put(int blend, int spectral);  // spectral -1: stays as it is

  const Host& mHost;
  const int mBlock;
  Plugin* mPlugin = nullptr;
  bool mAll = false;
  std::array<Mode, kNumBlocks> mBefore;
  IPopupMenu mMenu;
};

// Where a mode is shown, moved by its links: "Scrn".
const char* BlendName(double mode, int spectral);

// In the header of a block: its mode, and the menu of all.
class BlendModeButton final : public BlockControl {
 public:
  BlendModeButton(Host& host, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  int TakesLink(float, float) const override { return GetParamIdx(); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuPreview(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuPreviewCancel(int valIdx) override { mMenu.PutBack(); }

 private:
  BlendMenu mMenu;
  double mMoved = 0;  // by links, in modes
};

}  // namespace blocks
