#include "instrument/presets/preset_library.h"

#include <algorithm>
#include <tuple>

#include "support/files.h"
#include "support/preset_file.h"

namespace fs = std::filesystem;

namespace {

// Folders first, then by the bytes of their names.
void SortByBytes(std::vector<PresetNode>& nodes) {
  std::sort(nodes.begin(), nodes.end(), [](const PresetNode& a, const PresetNode& b) {
    return std::tuple(!a.isFolder, fs::path(a.path).filename()) <
           std::tuple(!b.isFolder, fs::path(b.path).filename());
  });
  for (PresetNode& node : nodes) SortByBytes(node.children);
}

// The sound in a file; on failure the chunk is empty and the problem is told.
iplug::IByteChunk ReadSound(const std::string& path, std::string& problem) {
  iplug::IByteChunk chunk;
  std::string file;
  if (!ReadFile(path, kLargestPresetChunk + 1024, file, &problem)) return chunk;
  const auto sound = PresetChunk(file);
  if (!sound) {
    problem = "\"" + fs::path(path).filename().string() + "\" is no preset, or a part of it is missing.";
  } else {
    chunk.PutBytes(sound->data(), static_cast<int>(sound->size()));
  }
  return chunk;
}

std::string NotThere(const std::string& path) {
  return "\"" + fs::path(path).filename().string() + "\" isn't there any more.";
}

}  // namespace

// --- What there is

void PresetLibrary::ScanPresets() {
  mPresets = ScanPresetFolder(mRoot);
  SortByBytes(mPresets);
  mIsScanned = true;
}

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
  return mCurrent.empty() ? "Default" : fs::path(mCurrent).stem().string();
}

std::string PresetLibrary::GetCurrentBankName() const {
  if (mCurrent.empty()) return "Init";
  const fs::path folder = fs::path(mCurrent).parent_path();
  if (folder.empty()) return "Default";
  return folder.filename() == "presets" ? "Factory" : folder.filename().string();
}

// --- Loading

bool PresetLibrary::LoadFirstOf(const std::vector<std::string>& paths) {
  std::string first;
  for (const std::string& path : paths) {
    std::string problem;
    const iplug::IByteChunk chunk = ReadSound(path, problem);
    if (problem.empty()) problem = mOwner.TakeSound(chunk);
    if (problem.empty()) {
      SetCurrent(path);
      return true;
    }
    if (first.empty()) first = problem;
  }
  return !first.empty() && Tell("Load Preset", first);
}

bool PresetLibrary::LoadPreset(const std::string& path) {
  return LoadFirstOf({path});
}

void PresetLibrary::LoadInitPreset() {
  mOwner.BeginAnew();
  SetCurrent("");
}

bool PresetLibrary::LoadNextPreset() {
  const std::vector<std::string> paths = Paths();
  const auto here = std::find(paths.begin(), paths.end(), mCurrent);
  return LoadFirstOf({here == paths.end() ? paths.begin() : here + 1, paths.end()});
}

bool PresetLibrary::LoadPrevPreset() {
  const std::vector<std::string> paths = Paths();
  const auto here = std::find(paths.begin(), paths.end(), mCurrent);
  return here != paths.end() && LoadFirstOf({std::make_reverse_iterator(here), paths.rend()});
}

// --- Changes

fs::path PresetLibrary::GetSaveTarget(const std::string& name) const {
  return fs::path(GetUserPresetsPath()) / (CleanPresetName(name) + ".fxp");
}

bool PresetLibrary::SavePreset(const std::string& name) {
  iplug::IByteChunk chunk;
  if (!mOwner.GiveSound(chunk)) return false;
  const fs::path target = GetSaveTarget(name);
  const auto file =
      MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                     target.stem().string());
  std::string problem = "This sound is too large for a preset.";
  if (!file || !WriteFile(target, *file, &problem)) return Tell("Save Preset", problem);
  SetCurrent(target.string());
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
  if (mCurrent == path) SetCurrent(target.string());
  ScanPresets();
  return true;
}

bool PresetLibrary::DeletePreset(const std::string& path) {
  std::error_code error;
  if (path.empty()) return false;
  if (!fs::is_regular_file(path, error)) return Tell("Delete Preset", NotThere(path));
  const std::vector<std::string> paths = Paths();
  const auto place = std::find(paths.begin(), paths.end(), path);
  fs::remove(path, error);
  if (error) return Tell("Delete Preset", FileError("delete", path, error.value()));
  if (mCurrent == path) {
    SetCurrent("");
    if (place != paths.end() && place + 1 != paths.end()) {
      LoadFirstOf({place[1]});
    } else if (place != paths.end() && place != paths.begin()) {
      LoadFirstOf({place[-1]});
    }
  }
  ScanPresets();
  return true;
}

bool PresetLibrary::ImportPreset(const std::string& path) {
  std::string file, problem;
  const bool isPreset = fs::path(path).extension() == ".fxp";
  if (!isPreset) problem = "\"" + fs::path(path).filename().string() + "\" is no preset.";
  const iplug::IByteChunk chunk = isPreset ? ReadSound(path, problem) : iplug::IByteChunk();
  if (problem.empty()) problem = mOwner.TakeSound(chunk);
  if (!problem.empty()) return Tell("Import Preset", problem);
  ScanPresets();
  SetCurrent(FindPreset(mPresets, path));
  if (!mCurrent.empty()) return true;  // it is one of them
  SetCurrent(path);                    // it plays from where it is if it can't be kept
  const auto kept =
      ReadFile(path, kLargestPresetChunk + 1024, file, &problem)
          ? AddFile(fs::path(GetImportedPresetsPath()) / fs::path(path).filename(), file, &problem)
          : std::nullopt;
  if (!kept) return Tell("Import Preset", problem);
  SetCurrent(kept->string());
  ScanPresets();
  return true;
}

void PresetLibrary::SetCurrent(const std::string& path) {
  mCurrent = path;
  mOwner.OnCurrent(mCurrent);
}

bool PresetLibrary::Tell(const std::string& caption, const std::string& problem) {
  mOwner.Tell(caption, problem);
  return false;
}
