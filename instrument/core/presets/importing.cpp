/*
 * Brings presets from outside into the imported folder and loads them. A single preset is read,
 * stored and loaded at once. Packs and folders go through Import: a job gathers paths and
 * problems, and its finish tells the problems, scans again and loads the last preset found.
 * Presets that are already known are used where they lie, without a second copy.
 */
#include <algorithm>

#include "instrument/core/presets/pack_import.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/core/state/sound_record.h"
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
  // 36 characters with hyphens are the length and look of a UUID in text form.
  const bool isRandom = stem.size() == 36 && stem.find('-') != std::string::npos;
  const std::string name = CleanPresetName(PresetFrameName(file));
  // The two names for an untouched preset tell no more than the random one, so then the file name
  // stays.
  if (isRandom && name != "default" && name != "Init") return name + ".fxp";
  const std::string fileName = path.filename().string();
  // A file "Pad.bin" is stored as "Pad.bin.fxp", since the folder search in this file goes by that
  // ending.
  return path.extension() == ".fxp" ? fileName : fileName + ".fxp";
}

// Brings a preset among the imported ones, unless it is one of those that are known. Gives its path there.
std::string TakeIn(const std::string& path, const std::string& file, const std::vector<PresetNode>& known,
                   const DataFolders& folders, std::vector<std::string>& problems) {
  if (std::string own = FindPreset(known, path); !own.empty()) return own;
  std::string problem;
  // If it can't be stored, the problem is noted and the import goes on.
  if (const auto kept = AddFile(folders.importedPresets / NameForImported(path, file), file, &problem))
    return kept->string();
  problems.push_back(problem);
  return path;  // it plays from where it is
}

// --- [in a job]

void TakeInPack(const std::string& path, const DataFolders& folders, const iplug::Plugin& plugin,
                Transfers::Progress& progress, TransferResult& result) {
  PackImport pack(path, folders, plugin, progress);
  pack.Run();
  // A pack can give both a problem and presets, so both are passed on. They are appended, because
  // one result collects several packs of a folder.
  if (!pack.Problem().empty()) result.problems.push_back(pack.Problem());
  result.presets.insert(result.presets.end(), pack.Presets().begin(), pack.Presets().end());
}

TransferResult TakeInFolder(const std::string& folder, const std::vector<PresetNode>& known,
                            const DataFolders& folders, const iplug::Plugin& plugin,
                            Transfers::Progress& progress) {
  // All are listed before the first is taken in, so the total for the progress is known: at the
  // third of 4 files it is 2 / 4 = 0.5.
  std::vector<std::string> found;
  std::error_code error;
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
  for (; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (entry->path().extension() == ".fxp" && entry->is_regular_file(status)) found.push_back(entry->path());
  }
  TransferResult result;
  int refused = 0;
  // A stop is noticed between files; what was taken in until then stays in the result.
  for (size_t i = 0; i < found.size() && !IsJobStopped(); ++i) {
    progress = static_cast<float>(i) / static_cast<float>(found.size());
    if (ZipReader::IsZip(found[i])) {
      // The pack counts its progress here, so that it doesn't overwrite that of the folder.
      Transfers::Progress ofPack;
      TakeInPack(found[i], folders, plugin, ofPack, result);
    } else if (const StoredPreset preset = ReadPreset(found[i], plugin)) {
      result.presets.push_back(TakeIn(found[i], preset.file, known, folders, result.problems));
    } else {
      ++refused;
    }
  }
  // One message for all, such as "3 of 20", instead of one for each file.
  if (refused > 0) {
    result.problems.push_back(std::to_string(refused) + " of " + std::to_string(found.size()) +
                              " presets in this folder can't be loaded. They were left out.");
  }
  return result;
}

}  // namespace

bool PresetManager::ImportPreset(const std::string& path, const Then& then) {
  if (ZipReader::IsZip(path)) return ImportZipPreset(path, then);
  // Read before anything is stored: a file that can't be loaded leaves no copy behind.
  StoredPreset preset = ReadPreset(path, mVelmora);
  if (!preset) return Tell(preset.problem.caption, preset.problem.text);
  ScanPresets();  // it may have come there since the last time
  std::vector<std::string> problems;
  const std::string kept = TakeIn(path, preset.file, GetPresets(), *mVelmora.mFolders, problems);
  for (const std::string& problem : problems) Tell("Import Preset", problem);
  // Now the list holds the new file too, before it becomes the current preset.
  ScanPresets();
  Put(std::move(preset), kept);
  if (then) then();
  return true;
}

bool PresetManager::ImportZipPreset(const std::string& path, const Then& then) {
  return ImportPack(path, then, {});
}

bool PresetManager::ImportPack(const std::string& path, const Then& then, const std::string& played) {
  return Import(
      [path, &velmora = std::as_const(mVelmora)](Transfers::Progress& progress) {
        TransferResult result;
        TakeInPack(path, *velmora.mFolders, velmora, progress, result);
        // One preset is enough for success, even if the pack also had a problem.
        result.isDone = !result.presets.empty();
        return result;
      },
      then, played);
}

bool PresetManager::ImportFolder(const std::string& folder, const Then& then) {
  ScanPresets();  // they may be there already
  return Import(
      [folder, known = GetPresets(), &velmora = std::as_const(mVelmora)](Transfers::Progress& progress) {
        return TakeInFolder(folder, known, *velmora.mFolders, velmora, progress);
      },
      then);
}

// Who has gone on with another sound meanwhile, or has changed this one, keeps it.
bool PresetManager::Import(Transfers::Job job, const Then& then, const std::string& played) {
  // The sound at the start is kept for comparison with the one that plays when the job ends.
  const auto finish = [this, then, played,
                       before = std::shared_ptr<const SoundRecord>(mVelmora.SoundWithRecorded())](
                          const TransferResult& result) {
    for (const std::string& problem : result.problems) Tell("Import Presets", problem);
    ScanPresets();
    // An import for a certain pack loads only if that pack is still the chosen one; one without a
    // pack has no such condition.
    const bool isWanted = played.empty() || played == mPack;
    if (isWanted && !result.presets.empty() && mVelmora.IsSavedAs(*before, *mVelmora.SoundWithRecorded())) {
      LoadFirstOf({result.presets.back()});
      // Set after the loading. An import without a pack leaves it empty.
      mPack = played;
    }
    // Called whether or not something was loaded.
    if (then) then();
  };
  mTransfers.Begin("Importing", std::move(job), finish);
  return true;
}

bool Velmora::ImportPresetFile(const std::string& path) {
  // A path with nothing left after cleaning gives false, and no import starts.
  const std::string file = CleanFilePath(path);
  return !file.empty() && mPresets->ImportPreset(file);
}
