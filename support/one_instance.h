#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// Only one program works in a folder, or two would overwrite each other's files. A later one hands over what
// it was started with, and ends. [UI thread]
class OneInstance {
 public:
  explicit OneInstance(const std::filesystem::path& folder);
  ~OneInstance();
  OneInstance(const OneInstance&) = delete;
  OneInstance& operator=(const OneInstance&) = delete;

  // Looks anew each time: the one before may just have ended. Where locks are unknown, everybody is.
  bool IsFirst();
  // From a later one. False: the first one doesn't answer.
  bool HandOver(const std::vector<std::string>& words, int milliseconds = 3000) const;
  // To the first one, which asks now and then. Nothing: nobody has come.
  std::optional<std::vector<std::string>> Take();

 private:
  void Listen();
  void HangUp();

  const std::filesystem::path mFolder;
  int mLock = -1, mDoor = -1, mGuest = -1;
  bool mIsFirst = false;
  std::string mHeard;
  int64_t mGuestCame = 0;  // nanoseconds
};
