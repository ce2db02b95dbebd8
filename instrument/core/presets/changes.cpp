/*
 * Deletes the presets of a folder and chooses what plays afterwards. Counting, asking about the
 * current preset and deleting share one search, so they agree on what is meant. Imported packs are
 * handled as a whole, other folders by their own files alone. Paths are normalized before they are
 * compared.
 */
#include <algorithm>
#include <set>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/velmora.h"
#include "support/files.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// Works on the text alone: "/p/x/../Bass/" becomes "/p/Bass".
fs::path Normal(const std::string& path) {
  fs::path normal = fs::path(path).lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();  // without "/" at the end
}

// The way from a folder down to what lies in it; empty when it doesn't, "." for the folder itself.
fs::path WayInto(const fs::path& folder, const fs::path& path) {
  const fs::path way = path.lexically_relative(folder);
  return way.empty() || *way.begin() == ".." ? fs::path() : way;
}

}  // namespace

std::string PresetManager::GetPresetDeleteAllFolder(const std::string& path) const {
  if (path.empty()) return {};
  const fs::path folder = Normal(path).parent_path();
  const fs::path imported = Normal(GetImportedPresetsPath());
  // For "imported/A/Bass/x.fxp" the way is "A/Bass" and the answer "imported/A", the whole pack. A
  // preset right in the imported folder gives that folder, one elsewhere the folder it lies in.
  const fs::path way = WayInto(imported, folder);
  if (way.empty()) return folder.string();
  return (way == "." ? imported : imported / *way.begin()).string();
}

// In a pack those in its folders too.
std::set<fs::path> PresetManager::FindDeletable(const std::string& folder) const {
  std::set<fs::path> found;
  if (folder.empty()) return found;
  const fs::path target = Normal(folder);
  const bool isPack = !WayInto(Normal(GetImportedPresetsPath()), target).empty();
  std::error_code error;
  // A folder that can't be opened sets the error, and the set stays empty.
  fs::recursive_directory_iterator entry(target, fs::directory_options::skip_permission_denied, error), end;
  while (!error && entry != end) {
    std::error_code status;
    const fs::path& path = entry->path();
    // Each step of the iterator allows recursion again, so this is repeated for every entry.
    if (!isPack) entry.disable_recursion_pending();
    if (entry->is_regular_file(status) && LowerAscii(path.extension().string()) == ".fxp" &&
        !IsKept(path.string())) {
      found.insert(path);
    }
    entry.increment(error);
  }
  return found;
}

int PresetManager::CountDeletable(const std::string& folder) const {
  return static_cast<int>(FindDeletable(folder).size());
}
bool PresetManager::DeletesCurrent(const std::string& folder) const {
  return FindDeletable(folder).contains(Normal(GetCurrentPresetPath()));
}

int PresetManager::DeletePresetsInFolder(const std::string& folder) {
  const fs::path target = Normal(folder), imported = Normal(GetImportedPresetsPath());
  const bool isPack = !WayInto(imported, target).empty();
  // Must be found before anything is removed: the files are looked up on the disk.
  const std::set<fs::path> doomed = FindDeletable(folder);
  if (doomed.empty()) return 0;

  // Those behind the current preset, from the start again behind the last one.
  const fs::path current = Normal(GetCurrentPresetPath());
  std::vector<std::string> survivors = Paths();
  // With A B C D and C playing this gives C D A B. If C and D go, A is the first to try. A current
  // preset that isn't in the list leaves the order as it is.
  std::rotate(survivors.begin(), std::find(survivors.begin(), survivors.end(), current), survivors.end());
  std::erase_if(survivors, [&](const std::string& path) { return doomed.contains(Normal(path)); });

  std::error_code error;
  if (isPack && target != imported) {
    fs::remove_all(target, error);
  } else if (isPack) {
    // Collected first, so that the folder doesn't change under its iterator. The imported folder
    // itself stays.
    std::vector<fs::path> entries;
    for (fs::directory_iterator entry(imported, error), end; !error && entry != end; entry.increment(error))
      entries.push_back(entry->path());
    for (const fs::path& entry : entries) fs::remove_all(entry, error);
  } else {
    for (const fs::path& preset : doomed) fs::remove(preset, error);
  }
  // Looks at a link itself, so one whose target is missing still counts as there.
  const auto isGone = [](const fs::path& path) {
    std::error_code status;
    return !fs::exists(fs::symlink_status(path, status));
  };
  // The disk is asked, as each removal overwrites the last error. If 4 of 5 are gone, the user is
  // told and 4 is returned.
  const auto gone = std::count_if(doomed.begin(), doomed.end(), isGone);
  if (gone < static_cast<int64_t>(doomed.size()))
    Tell("Delete All Presets", "Some presets can't be deleted.");
  const bool losesCurrent = doomed.contains(current) && isGone(current);
  // Cleared before the scan; the replacement is loaded after it, from the list as it is then.
  if (losesCurrent) SetCurrent("");
  ScanPresets();
  if (losesCurrent && !LoadFirstOf(survivors)) LoadInitPreset();
  return static_cast<int>(gone);
}
