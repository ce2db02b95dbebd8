/*
 * Creates a unique folder for a test and removes it with its contents on destruction.
 */
#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// A folder of the test's own, gone with everything in it at the end.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "velmora-XXXXXX").string();
    if (!mkdtemp(name.data())) std::abort();
    // mkdtemp has put the real letters into name. Links are resolved, so that paths compare equal
    // to resolved ones.
    mPath = std::filesystem::canonical(name);
  }
  ~TemporaryFolder() {
    // With an error code remove_all reports failure without throwing, which in a destructor would
    // end the program.
    std::error_code error;
    std::filesystem::remove_all(mPath, error);
  }
  // A copy's destructor would delete the folder while the other still uses it.
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path& Path() const { return mPath; }
  std::filesystem::path operator/(const std::filesystem::path& name) const { return mPath / name; }
  int Count() const {
    int count = 0;
    for ([[maybe_unused]] const auto& entry : std::filesystem::directory_iterator(mPath)) ++count;
    return count;
  }

 private:
  std::filesystem::path mPath;
};
