/*
 * Tries a rename first and otherwise copies piece by piece. The source is removed only after
 * Commit has succeeded, so a move that is stopped or fails on the way leaves it in place.
 */
#include "support/move_file.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "support/file_calls.h"
#include "support/files.h"

namespace fs = std::filesystem;

namespace {

// False when it has to be copied, which also tells why a place can't be written.
bool Rename(const fs::path& source, const fs::path& target) {
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  const fs::file_status older = fs::symlink_status(target, error);
  // A rename asks for rights to the folder, not to the file it replaces, so a write-protected
  // target is looked for here. Folders and links aren't free either.
  const bool isFree = !fs::exists(older) || (fs::is_regular_file(older) && access(target.c_str(), W_OK) == 0);
  if (!isFree || rename(source.c_str(), target.c_str()) != 0) return false;
  FlushFolder(target.parent_path());
  return true;
}

}  // namespace

bool MoveFile(const fs::path& source, const fs::path& target, const std::function<bool(double done)>& goesOn,
              std::string* error) {
  std::error_code status;
  // Two names of one file count as moved: copying it onto itself and then removing the source
  // would lose it.
  if (fs::equivalent(source, target, status) || Rename(source, target)) return true;
  InputFile from;
  if (!from.Open(source, error)) return false;
  const uint64_t size = from.Size();
  SafeFile to;
  bool good = to.Open(target);
  std::string piece(1 << 20, 0);
  for (uint64_t done = 0; good && done < size;) {
    if (!goesOn(static_cast<double>(done) / static_cast<double>(size))) return false;
    const int64_t count = from.ReadAt(done, piece.data(), piece.size());
    // Zero before the known size means that the file has shrunk. No errno comes with that, so EIO
    // is reported.
    if (count <= 0) {
      if (error) *error = FileError("read", source, count < 0 ? errno : EIO);
      return false;
    }
    good = to.Write(piece.data(), static_cast<size_t>(count));
    done += static_cast<uint64_t>(count);
  }
  good = good && to.Commit();
  if (!good && error) *error = to.Error();
  if (good) fs::remove(source, status);
  return good;
}
