#include "instrument/core/state/sample_files.h"

#include <algorithm>
#include <filesystem>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/media_links.h"
#include "instrument/media/supported_files.h"
#include "support/files.h"
#include "support/sound_names.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

struct Entries {
  std::vector<fs::path> files, folders;  // by name
};

// A link counts as what it leads to. Hidden files belong to the system, and cropped films to their samples.
Entries ReadFolder(const fs::path& folder, const DataFolders& folders) {
  Entries entries;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (entry->path().filename().native().starts_with('.')) continue;
    if (entry->is_directory(status)) entries.folders.push_back(entry->path());
    if (entry->is_regular_file(status) && IsSampleName(entry->path().native()) &&
        !IsCroppedFilm(entry->path(), folders))
      entries.files.push_back(entry->path());
  }
  const auto byName = [](const fs::path& a, const fs::path& b) { return a.filename() < b.filename(); };
  std::sort(entries.files.begin(), entries.files.end(), byName);
  std::sort(entries.folders.begin(), entries.folders.end(), byName);
  return entries;
}

void SortNewestFirst(std::vector<fs::path>& files) {
  std::vector<std::pair<fs::file_time_type, fs::path>> dated;
  for (fs::path& file : files) {
    std::error_code error;
    dated.emplace_back(fs::last_write_time(file, error), std::move(file));
  }
  std::stable_sort(dated.begin(), dated.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  std::transform(dated.begin(), dated.end(), files.begin(),
                 [](auto& file) { return std::move(file.second); });
}

class Reader {
 public:
  explicit Reader(const DataFolders& folders) : mFolders(folders), mMedia(folders) {}

  // With the folders in it, so many levels deep. A link may lead back to where it lies.
  SampleFolder Read(std::string name, const Entries& entries, int levels = 5) {
    SampleFolder folder = Files(std::move(name), entries.files);
    for (const fs::path& path : entries.folders) {
      if (levels == 0 || IsMediaFolder(path)) continue;
      SampleFolder inner = Read(path.filename().string(), ReadFolder(path, mFolders), levels - 1);
      if (!inner.Empty()) folder.folders.push_back(std::move(inner));
    }
    return folder;
  }

 private:
  SampleFolder Files(std::string name, const std::vector<fs::path>& files) {
    using Media = SampleFolder::Media;
    SampleFolder folder{std::move(name)};
    for (const fs::path& path : files) {
      const std::string file = path.string();
      const Media media = mMedia.Has(file, MediaFinder::Media::kVideo)   ? Media::kFilm
                          : mMedia.Has(file, MediaFinder::Media::kImage) ? Media::kPicture
                                                                         : Media::kNone;
      folder.files.push_back({file, media});
    }
    return folder;
  }
  // They hold what samples were made from.
  static bool IsMediaFolder(const fs::path& folder) {
    const std::string name = LowerAscii(folder.filename().string());
    return name == "videos" || name == "images";
  }

  const DataFolders& mFolders;
  MediaFinder mMedia;
};

}  // namespace

bool IsSampleName(std::string_view name) {
  return IsSoundName(name) || VelmoraVideoMedia::SupportsPath(name);
}

SampleLibrary ListSamples(const DataFolders& folders) {
  Reader reader(folders);
  SampleLibrary library;
  const auto add = [&](const char* name, const Entries& entries) -> SampleFolder& {
    return library.folders.emplace_back(reader.Read(name, entries));
  };
  add("User Samples", ReadFolder(folders.userSamples, folders));
  Entries recorded = ReadFolder(folders.recorded, folders);
  SortNewestFirst(recorded.files);
  add("Recorded Samples", recorded);
  add("Samples", ReadFolder(folders.samples, folders)).isFactory = true;
  add("Imported Samples", ReadFolder(folders.importedSamples, folders));
  std::erase_if(library.folders, [](const SampleFolder& folder) { return folder.Empty(); });
  library.renders = reader.Read("Render", {{}, ReadFolder(folders.root / "Render", folders).folders});
  return library;
}

std::vector<std::string> SamplesIn(const std::string& folder, const DataFolders& folders) {
  std::vector<std::string> samples;
  for (const fs::path& file : ReadFolder(folder, folders).files) samples.push_back(file.string());
  return samples;
}

std::string RemoveSample(const std::string& path) {
  std::error_code error;
  if (!fs::remove(path, error) && error) return FileError("delete", path, error.value());
  for (const char* link : {".vlink", ".ilink"}) fs::remove(path + link, error);
  return {};
}
