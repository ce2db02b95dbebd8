/*
 * Prepares the data folders and moves older content to where it belongs today.
 * EnsureFolderStructure makes the folders, moves recordings and writes settings if there are none;
 * InstallBundledFactoryContent then needs the root to exist. While factory content is installed,
 * the preset of the last session can be kept aside. FindPreset translates stored paths to the
 * present root.
 */
#include "instrument/core/state/data_folders.h"

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/paths.h"

namespace fs = std::filesystem;

namespace {

// 268,435,456 bytes, which still fits the int that KeepFormerPreset casts the size to.
constexpr uint64_t kLargestSound = 256 << 20;  // bytes

// Earlier versions kept recordings among the samples.
void MoveOldRecordings(const DataFolders& folders) {
  std::error_code error;
  // The names are collected first, because renaming files while the folder is being walked could
  // make the walk skip or repeat entries.
  std::vector<fs::path> found;
  for (fs::directory_iterator entry(folders.samples, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    std::error_code status;
    if ((name.starts_with("record_") || name.starts_with("sample_key_")) && entry->is_regular_file(status)) {
      found.push_back(entry->path());
    }
  }
  // A file that can't be moved stays among the samples, and the others are still tried.
  for (const fs::path& file : found) fs::rename(file, FreePath(folders.recorded / file.filename()), error);
}

}  // namespace

std::string DataFolders::FindPreset(const std::string& stored) const {
  const fs::path path = stored;
  std::error_code error;
  const bool exists = fs::exists(path, error);
  if (exists && IsInside(path, root)) return stored;
  fs::path before;
  for (auto part = path.begin(); part != path.end(); before /= *part++) {
    // A path that is gone may be cut at any part named like the presets folder. One that still
    // exists elsewhere is cut only where a data root stands before that part, so a preset kept in
    // some other folder isn't exchanged for one of ours.
    if (*part != presets.filename() || (exists && !IsDataRoot(before))) continue;
    fs::path today = presets;
    // What lay behind that part is put below today's folder: a lost /old/presets/imported/a.preset
    // is looked for as imported/a.preset there. If no such file exists, the walk goes on to the
    // next match.
    for (auto behind = std::next(part); behind != path.end(); ++behind) today /= *behind;
    if (fs::is_regular_file(today, error)) return today.string();
  }
  return stored;
}

bool DataFolders::IsDataRoot(const fs::path& folder) {
  std::error_code error;
  return fs::is_directory(DataFolders(folder).userPresets, error);
}

void Velmora::EnsureFolderStructure() {
  const DataFolders& folders = *mFolders;
  for (const fs::path* folder : {&folders.userPresets, &folders.importedPresets, &folders.importedSamples,
                                 &folders.recorded, &folders.samples, &folders.userSamples}) {
    std::error_code error;
    fs::create_directories(*folder, error);
    // Stops at the first folder that can't be made, before recordings are moved or settings
    // written.
    if (error) return Report("Can't keep files in " + folders.root.string() + ": " + error.message() + ".");
  }
  MoveOldRecordings(folders);
  std::error_code error;
  if (!fs::exists(GetSettingsPath(), error)) SaveSettings();
}

// The sound of the last session may be one that another takes the place of. Nobody has changed it, so it
// stays in a file: see IsHeld. One that has been open since an earlier version lies there already.
void Velmora::KeepFormerPreset(const FactoryContent& content) const {
  iplug::IByteChunk chunk;
  std::string bytes;
  if (!ReadFile(GetAutosavePresetPath(), kLargestSound, bytes)) return;
  chunk.PutBytes(bytes.data(), static_cast<int>(bytes.size()));
  const auto sound = ReadSound(chunk, 0, *this).record;
  const fs::path preset = sound ? mFolders->FindPreset(sound->details.presetPath) : "";
  if (!content.HasUntouched(preset)) return;
  const auto former = ReadPreset(mFolders->formerPreset, *this).sound.record;
  if (former) former->Complete(*sound);
  // Without this return, the copy below would replace the kept sound with the preset file as it
  // lies there now.
  if (former && IsSavedAs(*former, *sound)) return;
  std::error_code ignored;
  fs::copy_file(preset, mFolders->formerPreset, fs::copy_options::overwrite_existing, ignored);
}

void Velmora::InstallBundledFactoryContent() {
  std::error_code error;
  if (!fs::is_directory(mFolders->root, error)) return;  // as was said when it couldn't be made
  // The callback refers to content itself, so it may run only when the constructor is done.
  FactoryContent content(mFolders->root, [&] { KeepFormerPreset(content); });
  for (const fs::path& source : ResourceFolders()) {
    // A folder that fails doesn't keep the following ones from being installed.
    if (const std::string problem = content.Install(source); !problem.empty()) {
      Report(problem);
      Tell("Factory Sounds", "Not all sounds and samples that come with Velmora could be installed. " +
                                 problem + " The next start tries again.");
    }
  }
  content.RemoveFormerPresets();
}
