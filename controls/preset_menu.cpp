#include "controls/preset_menu.h"

#include <filesystem>

#include "controls/preset_actions.h"
#include "framework/graphics/menus/popup_menu_control.h"

namespace controls {
namespace {

constexpr float kColumnWidth = 280;
constexpr int kMostColumns = 4;

// Also when the folder with all presets has moved since.
bool IsSamePreset(const std::filesystem::path& a, const std::filesystem::path& b) {
  if (a.empty() || b.empty()) return false;
  return a == b || (a.filename() == b.filename() && a.parent_path().filename() == b.parent_path().filename());
}

}  // namespace

int PresetMenu::Tag(Action action, const std::string& path) {
  mCommands.push_back({action, path});
  return static_cast<int>(mCommands.size()) - 1;
}

void PresetMenu::AddPreset(IPopupMenu& menu, const PresetNode& preset) {
  const int flags =
      IsSamePreset(preset.path, mPresets.CurrentPath()) ? IPopupMenu::kChecked : IPopupMenu::kNoFlags;
  const int load = Tag(kLoad, preset.path);
  if (mPresets.IsFactory(preset.path)) {
    menu.AddItem(preset.name, load, flags);
    return;
  }
  auto more = std::make_unique<IPopupMenu>();
  more->AddItem("Load", load, flags);
  more->AddItem("Export", Tag(kExport, preset.path));
  more->AddItem("Delete", Tag(kDelete, preset.path));
  more->AddItem("Delete All", Tag(kDeletePack, preset.path));
  menu.AddItem(preset.name, std::move(more), load, flags);
}

void PresetMenu::Add(IPopupMenu& menu, const std::vector<PresetNode>& nodes) {
  for (const PresetNode& node : nodes) {
    if (!node.isFolder) {
      AddPreset(menu, node);
      continue;
    }
    auto folder = std::make_unique<IPopupMenu>();
    Add(*folder, node.children);
    if (folder->NItems() == 0) folder->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
    menu.AddItem(node.name, std::move(folder));
  }
}

void PresetMenu::Open(IControl& owner, const IRECT& area) {
  IGraphics& g = *owner.Graphics();
  mCommands.clear();
  mMenu.Clear();
  mMenu.AddItem("Export Presets", Tag(kExportAll));
  mMenu.AddItem("Export Samples (ZIP)", Tag(kExportSamples));
  mMenu.AddSeparator();
  mMenu.AddItem("Presets Folder", Tag(kShowFolder));
  mMenu.AddSeparator();
  Add(mMenu, mPresets.Tree());

  const IRECT& from = owner.GetRECT();
  if (IPopupMenuControl* control = g.GetPopupMenuControl(); control && !area.Empty()) {
    const IRECT below{area.L, from.B, area.R, area.B};
    control->NextLayout() = {
        .area = below,
        .maxColumns = std::clamp(static_cast<int>(below.W() / kColumnWidth), 1, kMostColumns),
        .openBelow = false};
  }
  g.CreatePopupMenu(owner, mMenu, from.L, from.B + 3);
}

void PresetMenu::Choose(IGraphics& g, const IPopupMenu& menu) {
  const IPopupMenu::Item* item = menu.GetChosenItem();
  if (!item || item->GetTag() < 0 || item->GetTag() >= static_cast<int>(mCommands.size())) return;
  const Command command = mCommands[static_cast<size_t>(item->GetTag())];
  switch (command.action) {
    case kExportAll:
      return ExportAllPresets(g, mPresets);
    case kExportSamples:
      return mPresets.ExportSamples();
    case kShowFolder:
      return ShowPresetFolder(g, mPresets);
    case kLoad:
      return LoadPreset(g, mPresets, command.path);
    case kExport:
      return mPresets.Export(command.path);
    case kDelete:
      return DeletePreset(g, mPresets, command.path);
    case kDeletePack:
      return DeletePresetPack(g, mPresets, command.path);
  }
}

}  // namespace controls
