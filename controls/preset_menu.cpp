/*
 * Builds the preset browser from the host's tree and carries out what is chosen in it. While Open
 * fills the menu, Tag stores a command for each item that does something and returns its index as
 * the item's tag; the command in turn holds an index into mPaths. Choose goes the same way back,
 * from tag to command to path. Open builds both lists anew, so tags hold only until the next call.
 */
#include "controls/preset_menu.h"

#include <optional>

#include "controls/preset_actions.h"
#include "framework/graphics/menus/popup_menu_control.h"

namespace controls {
namespace {

constexpr float kLetters = 24;   // it is read from afar, on stage
constexpr float kFolders = 300;  // the width of their column

// File and folder. That is enough to know a preset, also when the folder with all presets has moved since.
std::string_view End(std::string_view path) {
  // "/a/b/c" gives "/b/c"; a path with no folder above its own comes back whole. A slash at the
  // very start is handled apart, because file - 1 would wrap round to npos and search the entire
  // path again. The result points into the argument and lives no longer than that.
  const size_t file = path.rfind('/');
  const size_t folder = file == 0 || file == path.npos ? path.npos : path.rfind('/', file - 1);
  return folder == path.npos ? path : path.substr(folder);
}

}  // namespace

int PresetMenu::Tag(Action action) {
  // Needs at least one entry in mPaths. Commands that concern no preset are tagged before the
  // first one is added and so point to the empty path at index 0.
  mCommands.push_back({action, mPaths.size() - 1});
  return static_cast<int>(mCommands.size()) - 1;
}

void PresetMenu::AddPreset(IPopupMenu& menu, const PresetNode& preset, bool isFactory) {
  mPaths.push_back(preset.path);
  // Since only file and folder are compared, two presets that agree in both are checked together.
  const bool plays = !mCurrent.empty() && End(preset.path) == mCurrent;
  const int flags = plays ? IPopupMenu::kChecked : IPopupMenu::kNoFlags;
  // The preset's own item and the "Load" in its submenu share this tag, so both lead to the same
  // command.
  const int load = Tag(kLoad);
  if (isFactory || !mPresets.HasPacks()) {
    menu.AddItem(preset.name, load, flags);
    return;
  }
  auto more = std::make_unique<IPopupMenu>();
  more->AddItem("Load", load, flags);
  more->AddItem("Export", Tag(kExport));
  more->AddItem("Delete", Tag(kDelete));
  more->AddSeparator();
  more->AddItem("Delete All", Tag(kDeletePack));
  menu.AddItem(preset.name, std::move(more), load, flags);
}

void PresetMenu::Add(IPopupMenu& menu, const std::vector<PresetNode>& nodes) {
  // The host is asked once, for the first file in the folder. Subfolders are added by a call of
  // their own and ask again.
  std::optional<bool> isFactory;  // all files of a folder or none
  for (const PresetNode& node : nodes) {
    if (!node.isFolder) {
      if (!isFactory) isFactory = mPresets.IsFactory(node.path);
      AddPreset(menu, node, *isFactory);
      continue;
    }
    auto folder = std::make_unique<IPopupMenu>();
    Add(*folder, node.children);
    // The tag -1 belongs to no command, and Choose turns it away.
    if (folder->NItems() == 0) folder->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
    menu.AddItem(PresetHost::TitleOf(node.name), std::move(folder));
  }
}

void PresetMenu::Open(IControl& owner, const IRECT& area) {
  IGraphics& g = *owner.Graphics();
  mPresets.OnBrowsing();
  mCommands.clear();
  mPaths.assign(1, "");
  mCurrent = End(mPresets.CurrentPath());
  mMenu.Clear();
  if (const std::string running = mPresets.Running().name; !running.empty())
    mMenu.AddItem("Stop " + running, Tag(kCancel));
  if (mPresets.HasPacks()) {
    mMenu.AddItem("Export Presets", Tag(kExportAll));
    mMenu.AddItem("Export Samples (ZIP)", Tag(kExportSamples));
    mMenu.AddSeparator();
  }
  mMenu.AddItem("Presets Folder", Tag(kShowFolder));
  mMenu.AddSeparator();
  Add(mMenu, mPresets.Tree());

  const IRECT& from = owner.GetRECT();
  IPopupMenuControl* control = g.GetPopupMenuControl();
  if (control && !mPresets.HasPacks()) {
    control->NextLayout().openBelow = false;
  } else if (control && !area.Empty()) {
    // Starts at the owner's lower edge, or at the top of the area if the owner ends above it.
    const IRECT below{area.L, std::max(area.T, from.B), area.R, area.B};
    control->NextLayout() = {.area = below,
                             .openBelow = false,
                             .textSize = kLetters,
                             .panel = below.FromLeft(kFolders),
                             .browses = true};
  }
  g.CreatePopupMenu(owner, mMenu, from.L, from.B + 3);
}

void PresetMenu::Choose(IGraphics& g, const IPopupMenu& menu) {
  const IPopupMenu::Item* item = menu.GetChosenItem();
  if (!item || item->GetTag() < 0 || item->GetTag() >= static_cast<int>(mCommands.size())) return;
  // Command and path are copied, because an action that led to Open again would rebuild both lists
  // while they are in use.
  const Command command = mCommands[static_cast<size_t>(item->GetTag())];
  const std::string path = mPaths[command.preset];
  switch (command.action) {
    case kCancel:
      return mPresets.CancelTransfers();
    case kExportAll:
      return ExportAllPresets(g, mPresets);
    case kExportSamples:
      return mPresets.ExportSamples();
    case kShowFolder:
      return ShowPresetFolder(g, mPresets);
    case kLoad:
      return LoadPreset(g, mPresets, path);
    case kExport:
      return mPresets.Export(path);
    case kDelete:
      return DeletePreset(g, mPresets, path);
    case kDeletePack:
      return DeletePresetPack(g, mPresets, path);
  }
}

}  // namespace controls
