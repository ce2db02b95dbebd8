/*
 * Lists the user's and the system's presets as one tree, tells which of them are the user's own,
 * and picks the folder for a save. FindPresets scans the folders and also notes the factory folder
 * and the installed content, on which IsFactoryPresetPath and IsKept rest; until it has run, these
 * know less. The path of the current preset lies with the instrument's details, so SetCurrent and
 * GetCurrentPresetPath share one string there. SaveFolder builds on all of these.
 */
#include "instrument/core/presets/preset_manager.h"

#include <algorithm>

#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/clips.h"
#include "support/paths.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// Of two files at the top with the same name only the system's is shown.
void DropNamesakes(std::vector<PresetNode>& own, const std::vector<PresetNode>& factory) {
  // Case is ignored for ASCII letters: "bass.fxp" gives way to "Bass.fxp". Folders with the same
  // name both stay.
  std::erase_if(own, [&](const PresetNode& node) {
    return !node.isFolder && std::any_of(factory.begin(), factory.end(), [&](const PresetNode& other) {
      return !other.isFolder && LowerAscii(other.name) == LowerAscii(node.name);
    });
  });
}

}  // namespace

std::vector<PresetNode> PresetManager::FindPresets() {
  const fs::path root = mVelmora.mFolders->presets;
  mFactoryFolder = FindResource("presets");
  mInstalled = std::make_shared<const FactoryContent>(mVelmora.mFolders->root);
  std::vector<PresetNode> factory;
  if (!mFactoryFolder.empty()) factory = ScanPresetFolder(mFactoryFolder);
  std::vector<PresetNode> all;
  // When both are one folder it is scanned once, as the factory's; otherwise what lies in its
  // subfolders would be listed twice.
  if (root != mFactoryFolder) all = ScanPresetFolder(root, "imported samples");
  DropNamesakes(all, factory);
  all.insert(all.end(), factory.begin(), factory.end());
  return all;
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
  // Only the direct parent is compared with the presets folder: "presets/A.fxp" counts,
  // "presets/Mine/A.fxp" doesn't, unless it lies inside the factory folder. Normalizing keeps a
  // ".." from hiding a match.
  const fs::path folder = fs::path(path).lexically_normal().parent_path();
  return folder == mVelmora.mFolders->presets.lexically_normal() || IsInside(folder, mFactoryFolder);
}

bool PresetManager::HoldsSong(const std::string& path) const {
  // This reads the whole file without putting it in place. One that can't be read counts as
  // holding no song.
  const auto sound = std::move(ReadPreset(path, mVelmora).sound.record);
  if (!sound) return false;
  velmora_seq::Project& song = sound->project;
  bool holds = false;
  for (int row = 0; row < velmora_seq::CountRows(song); ++row) {
    const auto& lanes = velmora_seq::LanesOf(song, row);
    // A row without lanes adds nothing here, since all_of is true for an empty range.
    holds |= !velmora_seq::ClipsOf(song, row).empty() ||
             !std::all_of(lanes.begin(), lanes.end(), [](const auto& lane) { return lane.FollowsKnob(); });
  }
  return holds;
}

const std::string& PresetManager::GetCurrentPresetPath() const {
  return mVelmora.mDetails->presetPath;
}
void PresetManager::SetCurrent(const std::string& path) {
  mVelmora.mDetails->presetPath = path;
  mPack.clear();
  mVelmora.mStart = nullptr;  // without a file nothing holds the sound that plays
}

std::string PresetManager::GetCurrentPresetName() const {
  return PresetLibrary::GetCurrentPresetName() + (mVelmora.mPresetModified ? "*" : "");
}

bool PresetManager::IsKept(const std::string& path) const {
  return IsFactoryPresetPath(path) ||
         (mInstalled && mInstalled->HasFolder(fs::path(path).lexically_normal().parent_path()));
}

// Beside the user's preset that plays. Packs belong to others, and may go as a whole.
fs::path PresetManager::SaveFolder() const {
  const fs::path& own = mVelmora.mFolders->userPresets;
  const fs::path current = GetCurrentPresetPath(), folder = current.parent_path();
  // Without a current preset the path is empty and has no ".fxp", so the save goes to the user's
  // own folder.
  const bool isOwn = current.extension() == ".fxp" && !IsKept(current) && IsInside(folder, own);
  return isOwn && TakesFiles(folder) ? folder : own;
}

bool PresetManager::PresetExists(const std::string& name) const {
  std::error_code error;
  return fs::exists(GetSaveTarget(name), error);
}
