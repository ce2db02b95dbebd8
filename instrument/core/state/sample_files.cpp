/*
 * Lists the sample folders for the menus, and deletes samples together with their links. List goes
 * down the folders with Read, and Look keeps in mRead what each one held, reading it again only
 * when its time has changed or is too fresh to rely on. The marks for films and pictures are
 * renewed separately, because they also depend on what lies in other folders. SamplesIn goes past
 * all this and reads its folder directly.
 */
#include "instrument/core/state/sample_files.h"

#include <algorithm>
#include <filesystem>

#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/media_links.h"
#include "instrument/media/supported_files.h"
#include "support/files.h"
#include "support/paths.h"
#include "support/sound_names.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

using Entries = SampleShelf::Entries;

// Those of imported samples hold what samples were made from. Anywhere else they are folders like others.
bool IsMediaFolder(const fs::path& folder, const DataFolders& folders) {
  const std::string name = LowerAscii(folder.filename().string());
  return (name == "videos" || name == "images") && IsInside(folder, folders.importedSamples);
}

// A link counts as what it leads to. Hidden files belong to the system, and cropped films to their samples.
Entries ReadFolder(const fs::path& folder, const DataFolders& folders) {
  Entries entries;
  std::error_code error;
  // An error ends the loop, and what was found until then still counts.
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (entry->path().filename().native().starts_with('.')) continue;
    if (entry->is_directory(status) && !IsMediaFolder(entry->path(), folders))
      entries.folders.push_back(entry->path());
    if (entry->is_regular_file(status) && IsSampleName(entry->path().native()) &&
        !IsCroppedFilm(entry->path(), folders))
      entries.files.push_back(entry->path());
  }
  // Folders give their entries in no certain order. This compares plain characters, so "B" comes
  // before "a".
  const auto byName = [](const fs::path& a, const fs::path& b) { return a.native() < b.native(); };
  std::sort(entries.files.begin(), entries.files.end(), byName);
  std::sort(entries.folders.begin(), entries.folders.end(), byName);
  return entries;
}

void SortNewestFirst(std::vector<fs::path>& files) {
  std::vector<std::pair<fs::file_time_type, fs::path>> dated;
  for (fs::path& file : files) {
    std::error_code error;
    // The move is only a cast until emplace_back builds the pair, so the time is still read from a
    // whole path. A file whose time can't be read gets the earliest one and goes last.
    dated.emplace_back(fs::last_write_time(file, error), std::move(file));
  }
  // Stable, so that files of the same time stay sorted by name.
  std::stable_sort(dated.begin(), dated.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  std::transform(dated.begin(), dated.end(), files.begin(),
                 [](auto& file) { return std::move(file.second); });
}

}  // namespace

bool IsSampleName(std::string_view name) {
  return IsSoundName(name) || VelmoraVideoMedia::SupportsPath(name);
}

// --- The shelf

SampleShelf::~SampleShelf() {
  // Posted tasks use this shelf, so the worker comes first, while the members are still there.
  mWorker.Discard();
}

void SampleShelf::ReadAhead() {
  // The list itself is dropped; what counts is that mRead is filled for the next call.
  mWorker.Post([this] { List(); });
}

SampleLibrary SampleShelf::List() {
  const std::lock_guard lock(mMutex);
  MediaFinder media(mFolders);
  // A film or picture that came or went among the imported ones can change the mark of any sample,
  // though the sample's own folder has kept its time.
  if (media.Imported() != mMediaNames) {
    mMediaNames = media.Imported();
    for (auto& [path, folder] : mRead) folder.isMarked = false;
  }
  // Look sets this again for each folder it visits. Those still unwanted at the end are gone from
  // the tree and are forgotten.
  for (auto& [path, folder] : mRead) folder.isWanted = false;
  SampleLibrary library;
  const auto add = [&](const char* name, const fs::path& folder) {
    SampleFolder its = Read(folder, name, media);
    its.isFactory = folder == mFolders.samples;
    if (!its.Empty()) library.folders.push_back(std::move(its));
  };
  add("User Samples", mFolders.userSamples);
  add("Recorded Samples", mFolders.recorded);
  add("Samples", mFolders.samples);
  add("Imported Samples", mFolders.importedSamples);
  library.renders = Read(mFolders.root / "Render", "Render", media);
  library.renders.files.clear();  // those of songs lie in their folders
  std::erase_if(mRead, [](const auto& folder) { return !folder.second.isWanted; });
  return library;
}

// With the folders in it, so many levels deep. A link may lead back to where it lies.
SampleFolder SampleShelf::Read(const fs::path& path, std::string name, MediaFinder& media, int levels) {
  // This reference is used while deeper calls add to mRead, so mRead must be a container that
  // doesn't move its entries.
  const Folder& read = Look(path, media);
  SampleFolder folder{.name = std::move(name), .files = read.files};
  if (levels == 0) return folder;
  for (const fs::path& inner : read.entries.folders) {
    SampleFolder its = Read(inner, inner.filename().string(), media, levels - 1);
    if (!its.Empty()) folder.folders.push_back(std::move(its));
  }
  return folder;
}

const SampleShelf::Folder& SampleShelf::Look(const fs::path& path, MediaFinder& media) {
  constexpr std::chrono::seconds kMoment(2);  // the finest that some disks tell
  Folder& folder = mRead[path.native()];
  folder.isWanted = true;
  std::error_code error;
  const auto changed = fs::last_write_time(path, error);
  if (!folder.isSure || changed != folder.changed) {
    // A folder changed at second 10 and read at 11 may change again without getting another time,
    // so it is read once more next time. Read at 13, it is sure. One whose time can't be told
    // never is.
    folder.isSure = !error && changed + kMoment < fs::file_time_type::clock::now();
    folder.changed = changed;
    folder.entries = ReadFolder(path, mFolders);
    if (path == mFolders.recorded) SortNewestFirst(folder.entries.files);
    folder.isMarked = false;
  }
  // Sets the flag and tells what it was, so the marks are made only when they are missing. A film
  // goes before a picture.
  if (!std::exchange(folder.isMarked, true)) {
    using Media = SampleFolder::Media;
    folder.files.clear();
    for (const fs::path& its : folder.entries.files) {
      const std::string file = its.string();
      folder.files.push_back({file, media.Has(file, MediaFinder::Media::kVideo)   ? Media::kFilm
                                    : media.Has(file, MediaFinder::Media::kImage) ? Media::kPicture
                                                                                  : Media::kNone});
    }
  }
  return folder;
}

// Only what lies directly in the folder, sorted by path.
std::vector<std::string> SamplesIn(const std::string& folder, const DataFolders& folders) {
  std::vector<std::string> samples;
  for (const fs::path& file : ReadFolder(folder, folders).files) samples.push_back(file.string());
  return samples;
}

std::string RemoveSample(const std::string& path) {
  std::error_code error;
  // A file that is already gone gives no error, so its links are still cleared away. After a real
  // failure they stay with the sample.
  if (!fs::remove(path, error) && error) return FileError("delete", path, error.value());
  for (const char* link : {".vlink", ".ilink"}) fs::remove(path + link, error);
  return {};
}
