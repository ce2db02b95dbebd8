#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// Presets and samples that come with the program, copied into the user's folders. What was installed is
// remembered, so that a newer version replaces only files that nobody has changed since.
class FactoryContent {
 public:
  // `beforeChanges` runs once, while all that was installed is still there.
  explicit FactoryContent(const std::filesystem::path& dataRoot,
                          std::function<void()> beforeChanges = nullptr);

  // Copies what the folder holds and the user hasn't. Gives the first thing that went wrong, empty for none;
  // the other files come all the same.
  std::string Install(const std::filesystem::path& source);
  // Comes after all sources. Takes away presets that were installed once and that none of them has any more:
  // so a sound that moved to another folder is there once. What somebody has changed stays, and so do
  // samples, which the user's sounds may play. Without any source nothing goes.
  void RemoveFormerPresets();
  // Whether the file was installed, and is still what it was.
  bool HasUntouched(const std::filesystem::path& file) const;
  // Whether something was installed into this folder, or below it.
  bool HasFolder(const std::filesystem::path& folder) const;

 private:
  struct Installed {
    uintmax_t size = 0;
    int64_t time = 0;        // of the copy
    int64_t sourceTime = 0;  // of what was copied
    uint64_t sum = 0;        // of its bytes: their time changes when the folder is moved. 0: not known
  };
  struct Copy {
    std::filesystem::path source, target;
    bool isDone = false;
    std::string problem;
    uint64_t sum = 0;
  };
  void InstallFolder(const std::filesystem::path& source, const std::filesystem::path& target);
  void InstallFile(const std::filesystem::path& source, const std::filesystem::path& target);
  void CopyAll();
  void Remember();
  void Announce();

  const std::filesystem::path mRoot, mList;
  std::map<std::string, Installed> mInstalled;  // by path below the root
  std::vector<Copy> mCopies;                    // that are to be made
  std::set<std::filesystem::path> mOffered;     // by the sources so far
  bool mIsComplete = true;                      // whether all of them could be read
  bool mHasNews = false;                        // that the list doesn't hold yet
  std::function<void()> mBeforeChanges;
  std::string mProblem;
};
