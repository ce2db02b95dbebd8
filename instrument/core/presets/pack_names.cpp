/*
 * Settles names and paths for packs: which paths belong to the program's own samples, which files
 * count as media, and how the path in a link is exchanged. Backslashes are turned into slashes
 * before a path is taken apart, so paths stored on Windows can be read elsewhere. IsMediaName goes
 * by the name alone, while IsMediaFile opens the file.
 */
#include "instrument/core/presets/pack_names.h"

#include <algorithm>
#include <filesystem>

#include "instrument/core/state/data_folders.h"
#include "instrument/media/pictures/load_picture.h"
#include "support/decoding/media_file.h"
#include "support/sound_names.h"
#include "support/text.h"

namespace fs = std::filesystem;

std::string WithSlashes(std::string path) {
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

std::string FileNameOf(const std::string& path) {
  return fs::path(WithSlashes(path)).filename().string();
}

bool IsFactorySamplePath(const std::string& path, const DataFolders& folders) {
  const fs::path normal = fs::path(WithSlashes(path)).lexically_normal();
  std::error_code error;
  const fs::path way = normal.is_absolute()
                           ? fs::weakly_canonical(normal, error)
                                 .lexically_relative(fs::weakly_canonical(folders.samples, error))
                           : fs::path();
  // Outside the samples folder the relative path begins with ".." or is empty.
  if (!error && !way.empty() && *way.begin() != "..") return true;
  std::string before;
  // Paths from another computer are known by their folders: "D:\Velmora\Samples\kick.wav" has
  // "samples" right after "velmora", whatever the case of the letters.
  for (const fs::path& part : normal) {
    std::string name = LowerAscii(part.string());
    if (name == "factory samples" || (name == "samples" && before == "velmora")) return true;
    before = std::move(name);
  }
  return false;
}

bool IsMediaName(std::string_view name) {
  constexpr std::string_view kEndings[] = {".webm", ".mp4",  ".mov", ".m4v",  ".avi",   ".3gp",
                                           ".3g2",  ".png",  ".jpg", ".jpeg", ".jpe",   ".jfif",
                                           ".heif", ".heic", ".svg", ".bmp",  ".ilink", ".vlink"};
  const std::string lower = LowerAscii(name);
  return IsSoundName(name) || std::any_of(std::begin(kEndings), std::end(kEndings),
                                          [&](std::string_view ending) { return lower.ends_with(ending); });
}

bool IsMediaFile(const fs::path& file) {
  if (MediaFile().Open(file)) return true;
  Picture picture;
  std::string error;
  return LoadPicture(file, picture, error);
}

bool IsMediaLink(std::string_view name) {
  const std::string lower = LowerAscii(name);
  return lower.ends_with(".ilink") || lower.ends_with(".vlink");
}

std::string WithLinkedPath(std::string_view link,
                           const std::function<std::string(const std::string&)>& newPath) {
  // Only the first line is the path; what follows is kept as it is. A link without a line break
  // gets one after the new path.
  const size_t end = std::min(link.find('\n'), link.size());
  const std::string rest(link.substr(end));
  return newPath(std::string(Trim(link.substr(0, end)))) + (rest.empty() ? "\n" : rest);
}
