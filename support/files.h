#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Bytes of files travel as std::string, text or not. Functions that can fail give false and say why in
// `error`: one sentence that can be shown to the user.

// A file that is written beside its target and takes the target's place only when it is complete and on the
// disk. Until then, and when anything fails, an older file stays as it was. Not for the audio thread.
class SafeFile {
 public:
  SafeFile() = default;
  ~SafeFile() { Abandon(); }
  SafeFile(SafeFile&& other) noexcept { *this = std::move(other); }
  SafeFile& operator=(SafeFile&& other) noexcept;

  // Missing folders are made. A place that can't be written fails here, not after an hour.
  bool Open(const std::filesystem::path& target);
  bool IsOpen() const { return mFile >= 0; }

  // After the first failure nothing more is written, and Commit fails too. So a row of writes needs one
  // check.
  bool Write(const void* data, size_t size);
  bool Write(std::string_view bytes) { return Write(bytes.data(), bytes.size()); }
  // Somewhere else than at the end, as for sizes that are known last.
  bool WriteAt(uint64_t position, const void* data, size_t size);
  uint64_t Size() const { return mSize + mWaiting.size(); }

  bool Commit();
  // A hundred times faster, but a power failure may leave a damaged file: only for what can be made again.
  bool CommitWithoutFlush();
  void Abandon();
  const std::string& Error() const { return mError; }

 private:
  bool OpenBeside(const std::filesystem::path& target);
  bool Flush();
  bool Append(const char* data, size_t size);
  bool TakePlace();
  void Close();
  bool WriteOut(uint64_t position, const char* data, size_t size);
  bool Fail(int code);

  int mFile = -1;
  uint64_t mSize = 0;    // of what reached the file
  std::string mWaiting;  // belongs behind it
  std::filesystem::path mTarget;
  std::filesystem::path mTemporary;
  std::filesystem::path mNote;  // that it isn't finished
  std::string mError;
};

bool WriteFile(const std::filesystem::path& target, std::string_view bytes, std::string* error = nullptr);

// Room on the disk for what doesn't fit into memory. It has no name and is gone when this object is, or the
// program.
class ScratchFile {
 public:
  ScratchFile() = default;
  ~ScratchFile() { Close(); }
  ScratchFile(const ScratchFile&) = delete;
  ScratchFile& operator=(const ScratchFile&) = delete;

  // In this folder: choose the one where the result will go, so that a full disk shows early.
  bool Open(const std::filesystem::path& folder, std::string* error = nullptr);
  void Close();
  // Behind what is there. False when the disk is full.
  bool Write(const void* data, size_t size);
  uint64_t Size() const { return mSize; }
  bool ReadAt(uint64_t position, void* target, size_t size) const;

 private:
  int mFile = -1;
  uint64_t mSize = 0;
};

// A regular file for reading at any place. Other kinds are refused, since a pipe could block for ever.
class InputFile {
 public:
  InputFile() = default;
  ~InputFile() { Close(); }
  InputFile(const InputFile&) = delete;
  InputFile& operator=(const InputFile&) = delete;

  bool Open(const std::filesystem::path& path, std::string* error = nullptr);
  void Close();
  // Between programs: the number of the open file, and one that was handed over open.
  int Number() const { return mFile; }
  void Take(int number);
  uint64_t Size() const;
  // How many bytes were read, fewer only at the end of the file; -1 when reading fails (see errno).
  int64_t ReadAt(uint64_t position, void* target, size_t size) const;

 private:
  int mFile = -1;
};

// The whole file, if it is a regular one and not larger than the limit.
// `bytes` stays as it was on failure.
bool ReadFile(const std::filesystem::path& path, uint64_t limit, std::string& bytes,
              std::string* error = nullptr);

// Of any size; an older file at the target is replaced once the copy is complete. In a job that is stopped it
// ends early.
bool CopyFile(const std::filesystem::path& source, const std::filesystem::path& target,
              std::string* error = nullptr);

// The path itself, or with a number before its ending when something has that name: "Lead 2.fxp".
std::filesystem::path FreePath(const std::filesystem::path& wanted);
// Or what counts as taken is told.
std::filesystem::path FreePath(const std::filesystem::path& wanted,
                               const std::function<bool(const std::filesystem::path&)>& isTaken);

// Writes a file beside those that are there: one with the same content is enough, and a name that another one
// has gets a number. Gives the path; `isNew` when it wasn't there.
std::optional<std::filesystem::path> AddFile(const std::filesystem::path& wanted, std::string_view bytes,
                                             std::string* error = nullptr, bool* isNew = nullptr);

// A name from outside, as in an archive, below a folder; nothing when it would lead out of it, or can't be a
// name.
std::optional<std::filesystem::path> PathInside(const std::filesystem::path& folder, std::string_view name);

// "Can't write "Lead.fxp": No space left on device."
std::string FileError(const char* what, const std::filesystem::path& path, int code);
