/*
 * Asks with a popup menu which oscillator gets a file, then hands the chosen block and the path to
 * a callback. The path waits in mPendingPath between prompt and answer, so a second prompt
 * replaces the first one's path. If the menu closes with no answer, the path moves to mLeft for
 * the caller to collect.
 */
#include "editor/cards/shared_import.h"

#include <filesystem>
#include <utility>

#include "framework/graphics/graphics.h"
#include "instrument/numbers/blocks.h"

namespace editor {

using namespace iplug::igraphics;

SharedImportOscChooserControl::SharedImportOscChooserControl(Take take)
    : IControl({0, 0, 1, 1}), mTake(std::move(take)) {
  SetIgnoreMouse(true);
}

void SharedImportOscChooserControl::PromptForSharedImport(const std::string& path, float x, float y) {
  mPendingPath = path;
  mMenu.Clear();
  const std::string name = std::filesystem::path(path).filename().string();
  mMenu.AddItem("Import \"" + name + "\" To...", -1, IPopupMenu::kTitle);
  for (int block = 0; block < kNumBlocks; ++block) mMenu.AddItem("OSC " + std::to_string(block + 1), block);
  const IRECT window = Graphics()->GetBounds();
  const bool isPlace = x >= 0 && y >= 0;
  Graphics()->CreatePopupMenu(*this, mMenu, isPlace ? x : window.MidX(), isPlace ? y : window.MidY());
}

void SharedImportOscChooserControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // Taken out at once, so no later choice can import the same file again.
  const std::string path = std::exchange(mPendingPath, {});
  if (!menu) mLeft = path;
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  if (item && item->GetTag() >= 0 && !path.empty()) mTake(item->GetTag(), path);
}

}  // namespace editor
