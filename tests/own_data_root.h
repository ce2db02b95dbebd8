#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// Include this in one source of a test program that makes instruments: each run gets an empty data root of
// its own, so that tests neither meet each other nor the user's files. Each test begins without the settings
// and the work of the one before.
class OwnDataRoot : public ::testing::Environment {
 public:
  void SetUp() override {
    std::string pattern = std::filesystem::temp_directory_path() / "velmora-test-XXXXXX";
    mFolder = mkdtemp(pattern.data());
    setenv("VELMORA_DATA_ROOT", mFolder.c_str(), 1);
  }
  void TearDown() override {
    std::error_code error;
    std::filesystem::remove_all(mFolder, error);
  }

 private:
  std::filesystem::path mFolder;
};

class OwnBeginning : public ::testing::EmptyTestEventListener {
  void OnTestStart(const ::testing::TestInfo&) override {
    const std::filesystem::path root = std::getenv("VELMORA_DATA_ROOT");
    std::error_code error;
    for (const char* file : {"settings.ini", "autosave.preset"})
      std::filesystem::remove(root / "Velmora" / file, error);
  }
};

inline ::testing::Environment* const kOwnDataRoot = [] {
  ::testing::UnitTest::GetInstance()->listeners().Append(new OwnBeginning);
  return ::testing::AddGlobalTestEnvironment(new OwnDataRoot);
}();
