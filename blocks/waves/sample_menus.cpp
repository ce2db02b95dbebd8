/*
 * Builds the popup menu of the sample library. Folders become submenus by recursion, each file an
 * item whose tag says what to do and whose subject says to which path. Files outside factory
 * folders get a further submenu for exporting and deleting. Whoever handles the choice needs both
 * tag and subject.
 */
#include "blocks/waves/sample_menus.h"

#include <filesystem>

#include "support/names_by_time.h"

namespace blocks {
namespace {

using iplug::igraphics::IPopupMenu;
using Media = SampleFolder::Media;

void Add(IPopupMenu& menu, const char* text, SampleAction action, const std::string& path = "",
         int flags = IPopupMenu::kNoFlags) {
  menu.AddItem(text, action, flags)->SetSubject(path);
}

// The item itself loads the sample; more can be done in its submenu.
void AddSample(IPopupMenu& menu, const SampleFolder::File& file, bool isFactory, const std::string& current) {
  const char* mark = file.media == Media::kFilm ? "[V] " : file.media == Media::kPicture ? "[I] " : "";
  // Whole paths are compared as text, so the same file written in another way is not checked.
  const int flags = file.path == current ? IPopupMenu::kChecked : IPopupMenu::kNoFlags;
  std::unique_ptr<IPopupMenu> more;
  // For factory samples this stays null: they can be loaded, but not exported or deleted from
  // here.
  if (!isFactory) {
    more = std::make_unique<IPopupMenu>();
    Add(*more, "Load", kLoadSample, file.path, flags);
    Add(*more, "Export", kExportSample, file.path);
    Add(*more, "Delete", kDeleteSample, file.path);
    Add(*more, "Delete All", kDeleteFolder, file.path);
  }
  // Only the visible name is rearranged; the subject keeps the real path.
  const std::string name = TimeFirst(std::filesystem::path(file.path).filename().string());
  menu.AddItem(mark + name, std::move(more), kLoadSample, flags)->SetSubject(file.path);
}

// Inner folders take isFactory from the caller, not from their own field, so the outermost folder
// decides for its whole tree.
std::unique_ptr<IPopupMenu> FolderMenu(const SampleFolder& folder, bool isFactory,
                                       const std::string& current) {
  auto menu = std::make_unique<IPopupMenu>();
  for (const SampleFolder& inner : folder.folders)
    menu->AddItem(inner.name, FolderMenu(inner, isFactory, current));
  for (const SampleFolder::File& file : folder.files) AddSample(*menu, file, isFactory, current);
  return menu;
}

}  // namespace

void AddSampleMenus(IPopupMenu& menu, const SampleLibrary& library, const std::string& current) {
  menu.AddSeparator();
  for (const SampleFolder& folder : library.folders)
    menu.AddItem(folder.name, FolderMenu(folder, folder.isFactory, current));
  auto renders = FolderMenu(library.renders, false, current);
  // The tag -1 is none of the SampleActions, and the item can't be chosen.
  if (renders->NItems() == 0) renders->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
  menu.AddItem("Render", std::move(renders));
  menu.AddSeparator();
  Add(menu, "Import Sample...", kImportSample);
  Add(menu, "Export Samples (ZIP)...", kExportAllSamples);
}

}  // namespace blocks
