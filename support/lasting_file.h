#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// A file that outlives the program, even one that is killed: for recordings, which can't be made again. While
// it grows it lies beside its target under a hidden name, where the next start finds it.
class LastingFile {
 public:
  LastingFile() = default;
  ~LastingFile() { Close(); }
  LastingFile(const LastingFile&) = delete;
  LastingFile& operator=(const LastingFile&) = delete;

  // Missing folders are made. A target whose name is taken gets a number.
  bool Open(const std::filesystem::path& target, std::string* error = nullptr);
  // What was left in a folder, oldest first, to be opened again. That fails for one which is still in use.
  static std::vector<std::filesystem::path> FindLeft(const std::filesystem::path& folder);
  bool OpenLeft(const std::filesystem::path& left);
  void Close();  // and leaves it

  // Behind what is there. False when the disk is full; what still found room stays.
  bool Write(const void* data, size_t size);
  bool WriteAt(uint64_t position, const void* data, size_t size);
  bool ReadAt(uint64_t position, void* target, size_t size) const;
  uint64_t Size() const { return mSize; }
  const std::filesystem::path& Target() const { return mTarget; }

  // Takes its place, or one beside it when something has that name by now. Gives the path.
  std::optional<std::filesystem::path> Finish(std::string* error = nullptr);
  void Remove();

 private:
  int mFile = -1;
  uint64_t mSize = 0;
  std::filesystem::path mTarget, mPath;
};
