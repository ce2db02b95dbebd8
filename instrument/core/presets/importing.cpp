#include <algorithm>

#include "instrument/core/presets/pack_import.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/preset_file.h"
#include "support/preset_tree.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

// Some programs hand files over under a random name. Then the one within tells more.
std::string NameForImported(const fs::path& path, std::string_view file) {
  const std::string stem = path.stem().string();
  const bool isRandom = stem.size() == 36 && stem.find('-') != std::string::npos;
  const std::string name = CleanPresetName(PresetFrameName(file));
  if (isRandom && name != "default" && name != "Init") return name + ".fxp";
  const std::string fileName = path.filename().string();
  return path.extension() == ".fxp" ? fileName : fileName + ".fxp";
}

}  // namespace

std::string PresetManager::TakeIn(const std::string& path, const StoredPreset& preset) {
  if (std::string own = FindPreset(mPresets, path); !own.empty()) return own;
  std::string problem;
  const auto kept =
      AddFile(mVelmora.mFolders->importedPresets / NameForImported(path, preset.file), preset.file, &problem);
  if (kept) return kept->string();
  Tell("Import Preset", problem);
  return path;  // it plays from where it is
}

bool PresetManager::ImportPreset(const std::string& path) {
  if (ZipReader::IsZip(path)) return ImportZipPreset(path);
  StoredPreset preset = ReadPreset(path, mVelmora);
  if (!preset) return Tell(preset.problem.caption, preset.problem.text);
  ScanPresets();  // it may have come there since the last time
  const std::string kept = TakeIn(path, preset);
  ScanPresets();
  Put(std::move(preset), kept);
  return true;
}

std::vector<std::string> PresetManager::TakeInPack(const std::string& path) {
  PackImport pack(path, *mVelmora.mFolders, mVelmora);
  pack.Run();
  if (!pack.Problem().empty()) Tell("Import Presets", pack.Problem());
  return pack.Presets();
}

bool PresetManager::ImportZipPreset(const std::string& path) {
  const std::vector<std::string> presets = TakeInPack(path);
  if (presets.empty()) return false;
  ScanPresets();
  LoadFirstOf({presets.back()});
  return true;
}

int PresetManager::ImportFolder(const std::string& folder) {
  std::vector<std::string> found;
  std::error_code error;
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
  for (; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (entry->path().extension() == ".fxp" && entry->is_regular_file(status)) found.push_back(entry->path());
  }
  ScanPresets();  // they may be there already
  std::vector<std::string> presets;
  int refused = 0;
  for (const std::string& path : found) {
    if (ZipReader::IsZip(path)) {
      const std::vector<std::string> pack = TakeInPack(path);
      presets.insert(presets.end(), pack.begin(), pack.end());
    } else if (const StoredPreset preset = ReadPreset(path, mVelmora)) {
      presets.push_back(TakeIn(path, preset));
    } else {
      ++refused;
    }
  }
  if (refused > 0) {
    Tell("Import Presets", std::to_string(refused) + " of " + std::to_string(found.size()) +
                               " presets in this folder can't be loaded. They were left out.");
  }
  if (presets.empty()) return 0;
  ScanPresets();
  LoadFirstOf({presets.back()});
  return static_cast<int>(presets.size());
}

bool Velmora::ImportPresetFile(const std::string& path) {
  const std::string file = CleanFilePath(path);
  return !file.empty() && mPresets->ImportPreset(file);
}
