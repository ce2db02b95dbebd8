#include "instrument/core/presets/preset_manager.h"

#include <unistd.h>

#include <algorithm>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "support/paths.h"
#include "support/preset_file.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// Of two files at the top with the same name only the system's is shown.
void DropNamesakes(std::vector<PresetNode>& own, const std::vector<PresetNode>& factory) {
  std::erase_if(own, [&](const PresetNode& node) {
    return !node.isFolder && std::any_of(factory.begin(), factory.end(), [&](const PresetNode& other) {
      return !other.isFolder && LowerAscii(other.name) == LowerAscii(node.name);
    });
  });
}

}  // namespace

void PresetManager::ScanPresets() {
  const fs::path root = mVelmora.mFolders->presets;
  mFactoryFolder = FindResource("presets");
  mInstalled = std::make_shared<const FactoryContent>(mVelmora.mFolders->root);
  std::vector<PresetNode> factory;
  if (!mFactoryFolder.empty()) factory = ScanPresetFolder(mFactoryFolder);
  mPresets.clear();
  if (root != mFactoryFolder) mPresets = ScanPresetFolder(root, "imported samples");
  DropNamesakes(mPresets, factory);
  mPresets.insert(mPresets.end(), factory.begin(), factory.end());
}

std::vector<std::string> PresetManager::Paths() const {
  std::vector<std::string> paths;
  FlattenPresets(mPresets, paths);
  return paths;
}
int PresetManager::GetPresetCount() const {
  return static_cast<int>(Paths().size());
}

std::string PresetManager::GetPresetsRootPath() const {
  return mVelmora.mFolders->presets.string();
}
std::string PresetManager::GetUserPresetsPath() const {
  return mVelmora.mFolders->userPresets.string();
}
std::string PresetManager::GetImportedPresetsPath() const {
  return mVelmora.mFolders->importedPresets.string();
}

bool PresetManager::IsFactoryPresetPath(const std::string& path) const {
  if (path.empty()) return false;
  const fs::path folder = fs::path(path).lexically_normal().parent_path();
  return folder == mVelmora.mFolders->presets.lexically_normal() || IsInside(folder, mFactoryFolder);
}

const std::string& PresetManager::GetCurrentPresetPath() const {
  return mVelmora.mDetails->presetPath;
}
void PresetManager::SetCurrent(const std::string& path) {
  mVelmora.mDetails->presetPath = path;
  mVelmora.mStart = nullptr;  // without a file nothing holds the sound that plays
}

std::string PresetManager::GetCurrentPresetName() const {
  const std::string& path = GetCurrentPresetPath();
  return (path.empty() ? "Default" : fs::path(path).stem().string()) + (mVelmora.mPresetModified ? "*" : "");
}

std::string PresetManager::GetCurrentBankName() const {
  const std::string& path = GetCurrentPresetPath();
  if (path.empty()) return "Init";
  const fs::path folder = fs::path(path).parent_path();
  if (folder.empty()) return "Default";
  const std::string name = folder.filename().string();
  return name == "presets" || name == "Factory Presets" ? "Factory" : name;
}

bool PresetManager::IsKept(const std::string& path) const {
  return IsFactoryPresetPath(path) ||
         (mInstalled && mInstalled->HasFolder(fs::path(path).lexically_normal().parent_path()));
}

fs::path PresetManager::GetSaveTarget(const std::string& name) const {
  const DataFolders& folders = *mVelmora.mFolders;
  const std::string fileName = CleanPresetName(name) + ".fxp";
  const fs::path current = GetCurrentPresetPath(), folder = current.parent_path();
  std::error_code error;
  const bool isOwn = current.extension() == ".fxp" && !IsKept(current) && fs::is_directory(folder, error) &&
                     access(folder.c_str(), W_OK) == 0 && IsInside(folder, folders.userPresets);
  if (!isOwn) return folders.userPresets / fileName;  // packs belong to others, and may go as a whole
  // A file from elsewhere may have a name that can't be typed here.
  return current.stem() == name ? current : folder / fileName;
}

bool PresetManager::PresetExists(const std::string& name) const {
  std::error_code error;
  return fs::exists(GetSaveTarget(name), error);
}

fs::path PresetManager::GetRenameTarget(const std::string& path, const std::string& name) const {
  const fs::path old = path;
  return old.stem() == name ? old : old.parent_path() / (CleanPresetName(name) + ".fxp");
}
