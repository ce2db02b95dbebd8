#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// A data folder of its own, for as long as this lives: presets and settings are shared by all instances.
class DataFolder {
 public:
  DataFolder() { setenv("VELMORA_DATA_ROOT", mkdtemp(mPath.data()), 1); }
  ~DataFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(mPath, ignored);
  }
  DataFolder(const DataFolder&) = delete;
  DataFolder& operator=(const DataFolder&) = delete;

  std::filesystem::path Path() const { return mPath; }

 private:
  std::string mPath = (std::filesystem::temp_directory_path() / "velmora-effect-XXXXXX").string();
};
