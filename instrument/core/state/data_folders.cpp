#include "instrument/core/state/data_folders.h"

#include "instrument/core/state/factory_content.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/paths.h"

namespace fs = std::filesystem;

namespace {

// Earlier versions kept recordings among the samples.
void MoveOldRecordings(const DataFolders& folders) {
  std::error_code error;
  std::vector<fs::path> found;
  for (fs::directory_iterator entry(folders.samples, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    std::error_code status;
    if ((name.starts_with("record_") || name.starts_with("sample_key_")) && entry->is_regular_file(status)) {
      found.push_back(entry->path());
    }
  }
  for (const fs::path& file : found) fs::rename(file, FreePath(folders.recorded / file.filename()), error);
}

}  // namespace

void Velmora::EnsureFolderStructure() {
  const DataFolders& folders = *mFolders;
  for (const fs::path* folder : {&folders.userPresets, &folders.importedPresets, &folders.importedSamples,
                                 &folders.recorded, &folders.samples, &folders.userSamples}) {
    std::error_code error;
    fs::create_directories(*folder, error);
    if (error) return Report("Can't keep files in " + folders.root.string() + ": " + error.message() + ".");
  }
  MoveOldRecordings(folders);
  std::error_code error;
  if (!fs::exists(GetSettingsPath(), error)) SaveSettings();
}

void Velmora::InstallBundledFactoryContent() {
  std::error_code error;
  if (!fs::is_directory(mFolders->root, error)) return;  // as was said when it couldn't be made
  FactoryContent content(mFolders->root);
  for (const fs::path& source : ResourceFolders()) {
    if (const std::string problem = content.Install(source); !problem.empty()) {
      Report(problem);
      Tell("Factory Sounds", "Not all sounds and samples that come with Velmora could be installed. " +
                                 problem + " The next start tries again.");
    }
  }
  content.RemoveFormerPresets();
}
