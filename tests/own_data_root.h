#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

// Include this in one source of a test program that makes instruments: each run gets an empty data root of
// its own, so that tests neither meet each other nor the user's files.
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

inline ::testing::Environment* const kOwnDataRoot = ::testing::AddGlobalTestEnvironment(new OwnDataRoot);
