#pragma once

#include <functional>
#include <string>
#include <utility>

#include "framework/graphics/control.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

// Asks which oscillator a file shall go to. It can't be seen: only its menu can.
class SharedImportOscChooserControl final : public iplug::igraphics::IControl {
 public:
  using Take = std::function<void(int block, const std::string& path)>;
  explicit SharedImportOscChooserControl(Take take);

  // The menu opens at this place of the window; -1, -1: in its middle.
  void PromptForSharedImport(const std::string& path, float x, float y);

  // The file whose menu went without an answer since this was last asked; empty for none.
  std::string TakeLeft() { return std::exchange(mLeft, {}); }

  void OnPopupMenuSelection(iplug::igraphics::IPopupMenu* menu, int valIdx) override;
  void Draw(iplug::igraphics::IGraphics& g) override {}

 private:
  const Take mTake;
  iplug::igraphics::IPopupMenu mMenu;
  std::string mPendingPath, mLeft;
};

}  // namespace editor
