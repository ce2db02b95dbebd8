/*
 * Reads a folder of presets into a tree, depth first, and guards against loops by the device and
 * inode numbers of the folders above. ScanPresetFolder collects those over the starting point;
 * Scan then lists each folder through ListEntries and uses `above` as a stack, shared by the whole
 * recursion. FlattenPresets and FindPreset walk the finished tree in the same order.
 */
#include "support/preset_tree.h"

#include <sys/stat.h>

#include <algorithm>
#include <utility>

#include "support/text.h"

namespace fs = std::filesystem;

namespace {

// The order of these values is the order in the menu, as the sorting compares them as numbers.
enum Rank { kUserPresets, kImported, kOtherFolder, kFile };

struct Entry {
  std::string fileName;
  std::string title;  // a file's without its ending
  Rank rank;
  bool isLink;
};

using FolderId = std::pair<dev_t, ino_t>;

// The type is asked once for each entry: asking in every comparison makes large folders slow.
std::vector<Entry> ListEntries(const fs::path& folder) {
  std::vector<Entry> entries;
  std::error_code error;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    const fs::path name = it->path().filename();
    if (name.native()[0] == '.') continue;
    // Kept apart from `error`, which would end the loop: one entry that can't be examined, such as
    // a broken link, mustn't cost the rest.
    std::error_code unknown;
    const bool isFolder = it->is_directory(unknown);
    if (!isFolder && name.extension() != ".fxp") continue;
    const std::string lower = isFolder ? LowerAscii(name.native()) : "";
    const Rank rank = !isFolder                 ? kFile
                      : lower == "user presets" ? kUserPresets
                      : lower == "imported"     ? kImported
                                                : kOtherFolder;
    const std::string title = (isFolder ? name : name.stem()).native();
    entries.push_back({name.native(), title, rank, it->is_symlink(unknown)});
  }
  // A listing that broke off counts as empty rather than passing for a complete one.
  if (error) entries.clear();
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
    if (a.rank != b.rank) return a.rank < b.rank;
    // Files go by title first, or the ending would take part: by character codes "Lead 2.fxp"
    // comes before "Lead.fxp", as a blank is lower than a dot. The full name decides between equal
    // titles.
    const int order = a.rank == kFile ? NaturalCompare(a.title, b.title) : 0;
    return (order ? order : NaturalCompare(a.fileName, b.fileName)) < 0;
  });
  return entries;
}

// `above`: the folders on the way here, from the root of the disk on. Within a linked folder no other links
// are followed: a dozen folders that link to each other would lead around for ever.
std::vector<PresetNode> Scan(const fs::path& folder, std::string_view leftOut, bool isLinked,
                             std::vector<FolderId>& above) {
  std::vector<PresetNode> nodes;
  struct stat info {};
  // Leaves before the push, so that each push has its pop at the end.
  if (stat(folder.c_str(), &info) != 0) return nodes;
  above.emplace_back(info.st_dev, info.st_ino);
  for (Entry& entry : ListEntries(folder)) {
    PresetNode node{std::move(entry.title), (folder / entry.fileName).string(), entry.rank != kFile, {}};
    if (node.isFolder) {
      // stat follows links, so `info` now describes the folder a link points to. Its old content
      // is already in `above`. An empty `leftOut` matches nothing, since no entry has an empty
      // name.
      if (entry.fileName == leftOut || (isLinked && entry.isLink) || stat(node.path.c_str(), &info) != 0)
        continue;
      // In /p/a, a link to /p has the numbers of a folder that is being scanned, and is passed
      // over.
      if (std::find(above.begin(), above.end(), FolderId(info.st_dev, info.st_ino)) != above.end()) continue;
      // `leftOut` isn't passed on, so a folder of that name further down is shown. Once a link has
      // been followed, `isLinked` stays set for everything below it.
      node.children = Scan(node.path, {}, isLinked || entry.isLink, above);
    }
    nodes.push_back(std::move(node));
  }
  above.pop_back();
  return nodes;
}

}  // namespace

std::vector<PresetNode> ScanPresetFolder(const fs::path& folder, std::string_view leftOut) {
  std::vector<FolderId> above;
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  // Climbs by the resolved path, so these are the real parents: for /a/b it adds /a and then the
  // root. The starting folder itself is added by Scan.
  for (fs::path at = real; !error && at.has_relative_path();) {
    at = at.parent_path();
    struct stat info {};
    if (stat(at.c_str(), &info) == 0) above.emplace_back(info.st_dev, info.st_ino);
  }
  return Scan(folder, leftOut, false, above);
}

// Appends to `paths` without clearing it, which the recursion relies on.
void FlattenPresets(const std::vector<PresetNode>& nodes, std::vector<std::string>& paths) {
  for (const PresetNode& node : nodes) {
    if (node.isFolder) {
      FlattenPresets(node.children, paths);
    } else {
      paths.push_back(node.path);
    }
  }
}

std::string FindPreset(const std::vector<PresetNode>& nodes, const fs::path& file) {
  const std::string name = file.stem().string();
  for (const PresetNode& node : nodes) {
    std::error_code error;
    if (node.isFolder) {
      // The name is compared first because fs::equivalent has to ask the disk, which would be slow
      // for every preset. A file that no longer exists gives an error there and so no match.
      if (std::string path = FindPreset(node.children, file); !path.empty()) return path;
    } else if (node.name == name && fs::equivalent(node.path, file, error)) {
      return node.path;
    }
  }
  return "";
}
