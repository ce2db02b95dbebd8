/*
 * Keeps a cached tree of presets and carries out stepping, saving, renaming and deleting. The
 * derived class finds and plays the files and shows messages, while the order of steps lies here.
 * A change that succeeds touches the disk first, then tells the derived class about the current
 * path, and scans again at the end. Failures go through Tell, which shows the text and gives
 * false. Neighbours are found by the place of a path in the flattened tree.
 */
#include "instrument/presets/preset_library.h"

#include <unistd.h>

#include <algorithm>

#include "support/files.h"
#include "support/preset_file.h"

namespace fs = std::filesystem;

namespace {

std::string NotThere(const std::string& path) {
  return "\"" + fs::path(path).filename().string() + "\" isn't there any more.";
}

}  // namespace

// --- What there is

void PresetLibrary::ScanPresets() {
  mPresets = FindPresets();
  mIsScanned = true;
}

// The reference leads into the cache, which the next scan replaces, so it shouldn't be kept across
// a change.
const std::vector<PresetNode>& PresetLibrary::GetPresets() {
  if (!mIsScanned) ScanPresets();
  return mPresets;
}

std::vector<std::string> PresetLibrary::Paths() {
  std::vector<std::string> paths;
  FlattenPresets(GetPresets(), paths);
  return paths;
}

std::string PresetLibrary::GetCurrentPresetName() const {
  const std::string& path = GetCurrentPresetPath();
  return path.empty() ? "Default" : fs::path(path).stem().string();
}

std::string PresetLibrary::GetCurrentBankName() const {
  if (GetCurrentPresetPath().empty()) return "Init";
  const fs::path folder = fs::path(GetCurrentPresetPath()).parent_path();
  if (folder.empty()) return "Default";
  const std::string name = folder.filename().string();
  return name == "presets" || name == "Factory Presets" ? "Factory" : name;
}

// --- Loading

bool PresetLibrary::LoadFirstOf(const std::vector<std::string>& paths) {
  // Only the first problem is kept and told; those of later paths are passed over silently. An
  // empty list gives false without a message.
  std::optional<Problem> first;
  for (const std::string& path : paths) {
    std::optional<Problem> problem = Play(path);
    if (!problem) return true;
    if (!first) first = std::move(problem);
  }
  return first && Tell(first->caption, first->text);
}

// Without a current one everything lies behind.
std::vector<std::string> PresetLibrary::PathsBehind() {
  const std::vector<std::string> paths = Paths();
  const auto here = std::find(paths.begin(), paths.end(), Here());
  return {here == paths.end() ? paths.begin() : here + 1, paths.end()};
}

std::vector<std::string> PresetLibrary::PathsBefore() {
  const std::vector<std::string> paths = Paths();
  const auto here = std::find(paths.begin(), paths.end(), Here());
  if (here == paths.end()) return {};
  // A reverse iterator made from here points to the element before it. With a, b, c, d and c as
  // the current one, the result is b, a.
  return {std::make_reverse_iterator(here), paths.rend()};
}

// --- Changes

bool PresetLibrary::TakesFiles(const fs::path& folder) {
  std::error_code error;
  return fs::is_directory(folder, error) && access(folder.c_str(), W_OK) == 0;
}

fs::path PresetLibrary::GetSaveTarget(const std::string& name) const {
  const fs::path current = GetCurrentPresetPath(), folder = SaveFolder();
  // A file from elsewhere may have a name that can't be typed here. It keeps that wherever it goes.
  const bool isCurrent = current.stem() == name && current.extension() == ".fxp";
  return folder / (isCurrent ? current.filename().string() : CleanPresetName(name) + ".fxp");
}

bool PresetLibrary::SavePreset(const std::string& name) {
  iplug::IByteChunk chunk;
  if (!GiveSound(chunk)) return false;
  const fs::path target = GetSaveTarget(name);
  const auto file =
      MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                     target.stem().string());
  // This text is for the case that no preset file could be made. Otherwise WriteFile gets the same
  // string for its own reason.
  std::string problem = "This sound is too large for a preset." + AboutLargeSounds();
  if (!file || !WriteFile(target, *file, &problem)) return Tell("Save Preset", problem);
  // Only now, with the file written, does the current path change; a failed save leaves it alone.
  SetCurrent(target.string());
  OnSaved();
  ScanPresets();
  return true;
}

fs::path PresetLibrary::GetRenameTarget(const std::string& path, const std::string& name) const {
  const fs::path old = path;
  return old.stem() == name ? old : old.parent_path() / (CleanPresetName(name) + ".fxp");
}

bool PresetLibrary::RenamePreset(const std::string& path, const std::string& name) {
  std::error_code error;
  if (name.empty() || path.empty()) return false;
  if (!fs::is_regular_file(path, error)) return Tell("Rename Preset", NotThere(path));
  const fs::path target = GetRenameTarget(path, name);
  if (target == path) return true;
  fs::rename(path, target, error);
  if (error) return Tell("Rename Preset", FileError("rename", path, error.value()));
  // A rename replaces a file that is already at the target. If that was the current preset, its
  // path now holds another sound.
  if (GetCurrentPresetPath() == path) {
    SetCurrent(target.string());
  } else if (GetCurrentPresetPath() == target) {
    OnLost();
  }
  ScanPresets();
  return true;
}

// After a preset its neighbour plays, but a preset of the user's rather than one that came with the program.
std::string PresetLibrary::FindSuccessor(const std::string& path) {
  const std::vector<std::string> paths = Paths();
  const auto place = std::find(paths.begin(), paths.end(), path);
  if (place == paths.end()) return {};
  const auto own =
      std::find_if(paths.begin(), paths.end(), [this](const std::string& each) { return !IsKept(each); });
  // The next one, or the previous one at the end of the list. A preset that is alone in it has no
  // neighbour.
  const auto neighbour = place + 1 != paths.end() ? place + 1
                         : place != paths.begin() ? place - 1
                                                  : paths.end();
  // own is the first preset of the user's in the whole list, not the nearest. If it is the very
  // one that goes, the neighbour is taken after all.
  const bool prefersOwn = IsKept(path) || (neighbour != paths.end() && IsKept(*neighbour));
  if (prefersOwn && own != paths.end() && own != place) return *own;
  return neighbour != paths.end() ? *neighbour : "";
}

bool PresetLibrary::DeletePreset(const std::string& path) {
  std::error_code error;
  if (path.empty()) return false;
  if (!fs::is_regular_file(path, error)) return Tell("Delete Preset", NotThere(path));
  // This has to be found before the file is removed: the list may be scanned only now, and then
  // the path would be missing from it.
  const std::string successor = FindSuccessor(path);
  fs::remove(path, error);
  if (error) return Tell("Delete Preset", FileError("delete", path, error.value()));
  if (GetCurrentPresetPath() == path) {
    // Cleared before the successor is loaded, so that a failed load doesn't leave the path of a
    // deleted file behind.
    SetCurrent("");
    if (successor.empty() || !LoadFirstOf({successor})) OnLost();
  }
  ScanPresets();
  return true;
}

bool PresetLibrary::Tell(const std::string& caption, const std::string& problem) {
  Say(caption, problem);
  return false;
}
