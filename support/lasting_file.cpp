/*
 * Lets a file grow under a hidden name beside its target, and renames it when it is finished. An
 * exclusive lock is held as long as the file is open, which tells a file in use from one left by a
 * program that ended. FindLeft lists candidates by name only; OpenLeft tries the lock and takes
 * one over. Write appends at mSize, while WriteAt leaves that size alone.
 */
#include "support/lasting_file.h"

#include <sys/file.h>
#include <sys/stat.h>

#include <algorithm>
#include <string_view>
#include <system_error>
#include <utility>

#include "support/file_calls.h"
#include "support/files.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kLeftEnding = ".recording";

// "Lead.wav" becomes ".Lead.wav.recording". OpenLeft undoes this, so both must change together.
fs::path WhileItGrows(const fs::path& target) {
  return target.parent_path() / ("." + target.filename().string() + std::string(kLeftEnding));
}

}  // namespace

bool LastingFile::Open(const fs::path& target, std::string* error) {
  Close();
  std::error_code ignored;  // opening tells
  fs::create_directories(target.parent_path(), ignored);
  // A name is also taken while another recording grows towards it, although the target itself
  // doesn't exist yet.
  mTarget = FreePath(target, [](const fs::path& path) {
    std::error_code status;
    return fs::exists(fs::symlink_status(path, status)) || fs::exists(WhileItGrows(path), status);
  });
  mPath = WhileItGrows(mTarget);
  // O_EXCL lets the opening fail if somebody made the same file after FreePath looked.
  constexpr int kNew = O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC;
  mFile = Retry([&] { return open(mPath.c_str(), kNew, 0666); });
  if (mFile < 0) {
    if (error) *error = FileError("write", mTarget, errno);
    return false;
  }
  Retry([&] { return flock(mFile, LOCK_EX); });  // somebody may be looking whether it was left
  return true;
}

std::vector<fs::path> LastingFile::FindLeft(const fs::path& folder) {
  std::vector<std::pair<fs::file_time_type, fs::path>> found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    std::error_code status;
    if (name.starts_with('.') && name.size() > kLeftEnding.size() + 1 && name.ends_with(kLeftEnding))
      found.emplace_back(entry->last_write_time(status), entry->path());
  }
  // By time, oldest first; the path decides between equal times.
  std::sort(found.begin(), found.end());
  std::vector<fs::path> paths;
  for (auto& [time, path] : found) paths.push_back(std::move(path));
  return paths;
}

bool LastingFile::OpenLeft(const fs::path& left) {
  Close();
  const std::string name = left.filename().string();
  if (name.size() <= kLeftEnding.size() + 1) return false;
  mPath = left;
  // For ".Lead.wav.recording", 19 characters less the dot and the ending of 10 leave the 8 of
  // "Lead.wav".
  mTarget = left.parent_path() / name.substr(1, name.size() - 1 - kLeftEnding.size());
  // O_NONBLOCK keeps a pipe with this name from blocking the opening; the check for a regular file
  // then refuses it.
  mFile = Retry([&] { return open(left.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC); });
  struct stat info {};
  // A lock goes with the program that holds it.
  const bool isFree = mFile >= 0 && (flock(mFile, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK);
  // Only a lock held elsewhere counts as in use; where locking fails for other reasons, the file
  // is taken as free. A second hard link is refused, as writing would change the file under its
  // other name too.
  if (isFree && fstat(mFile, &info) == 0 && S_ISREG(info.st_mode) && info.st_nlink == 1) {
    mSize = static_cast<uint64_t>(info.st_size);
    return true;
  }
  Close();
  return false;
}

void LastingFile::Close() {
  if (mFile >= 0) close(std::exchange(mFile, -1));
  mSize = 0;
}

bool LastingFile::Write(const void* data, size_t size) {
  // After a failure part of the data may have arrived, so the size is asked from the file again.
  const bool written = WriteAll(mFile, mSize, data, size) == 0;
  struct stat info {};
  if (written)
    mSize += size;
  else if (fstat(mFile, &info) == 0)
    mSize = static_cast<uint64_t>(info.st_size);
  return written;
}

bool LastingFile::WriteAt(uint64_t position, const void* data, size_t size) {
  return WriteAll(mFile, position, data, size) == 0;
}

bool LastingFile::ReadAt(uint64_t position, void* target, size_t size) const {
  return ReadAll(mFile, position, target, size) == static_cast<int64_t>(size);
}

std::optional<fs::path> LastingFile::Finish(std::string* error) {
  // The target's name may have been taken while the sound grew, so a free one is looked for again.
  // The data is flushed before the rename, so that the final name doesn't stand for content that
  // isn't on the disk yet. On failure the file stays open under its hidden name, and Finish can be
  // called again.
  const fs::path path = FreePath(mTarget);
  if (mFile < 0 || fsync(mFile) != 0 || rename(mPath.c_str(), path.c_str()) != 0) {
    if (error) *error = FileError("write", mTarget, mFile < 0 ? EBADF : errno);
    return std::nullopt;
  }
  FlushFolder(path.parent_path());
  Close();
  return path;
}

void LastingFile::Remove() {
  // After Finish mFile is -1, so a later Remove deletes nothing.
  if (mFile >= 0) unlink(mPath.c_str());
  Close();
}
