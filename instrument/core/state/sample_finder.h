#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct DataFolders;

// Turns a path as it comes from a drop, an address or a file into a plain one: without quotes, "file://" and
// escaped characters. A text that names a file as it stands is left so.
std::string CleanFilePath(std::string_view text);

// Finds the files that saved sounds name, also when the user's folders have moved since, or come from another
// computer. Keeps what it has seen of the folders: make a new one for each sound. Not for the audio thread.
class SampleFinder {
 public:
  explicit SampleFinder(const DataFolders& folders) : mFolders(folders) {}

  // The file for a stored path; without one the path as it was stored, so that it is found when it is back.
  std::string Find(const std::string& stored);
  // Another file of the same name, which may be anything; empty without one. It can stand in for one that is
  // gone, but nobody keeps its path.
  std::string FindNamesake(const std::string& stored);
  // The first of both that there is.
  std::string FindAny(const std::string& stored);

 private:
  using Path = std::filesystem::path;

  std::optional<Path> FindMoved(const Path& path) const;
  std::optional<Path> FindByName(const Path& path);
  void Index(const Path& folder);

  const DataFolders& mFolders;
  bool mIndexed = false;
  std::unordered_map<std::string, std::vector<Path>> mByName;
};
