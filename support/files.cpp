/*
 * Replaces files in one move: SafeFile writes into a hidden file beside the target and renames it
 * over the target at the end, so that others find the old content or the new, not a part. Small
 * writes gather in mWaiting, Append puts them behind mSize, and the first error stays in mError
 * and turns a later commit into Abandon. The rest reads, copies and names files, mostly on top of
 * these classes.
 */
#include "support/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <system_error>
#include <utility>

#include "support/file_calls.h"
#include "support/text.h"
#include "support/unfinished_files.h"
#include "support/worker_queue.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t kBufferSize = 64 * 1024;
constexpr uint64_t kPage = 4096;
constexpr size_t kLongestName = 255;  // of most file systems, in bytes

// A large file goes to the disk while it grows. Otherwise all of it would at the end, when somebody waits.
void WriteBehind(int file, uint64_t before, uint64_t now) {
  constexpr uint64_t kPiece = 8 << 20;
  // Only whole pieces count: growing from 7 to 17 MiB starts the writing of 0 to 16 MiB, growing
  // from 17 to 18 MiB starts nothing.
  const auto begin = static_cast<off_t>(before / kPiece * kPiece),
             end = static_cast<off_t>(now / kPiece * kPiece);
  if (begin == end) return;
  sync_file_range(file, begin, end - begin, SYNC_FILE_RANGE_WRITE);
  if (begin < static_cast<off_t>(kPiece)) return;
  constexpr unsigned kWait = SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;
  // Waiting for the piece before these keeps the writer from running far ahead of the disk: with
  // begin at 16 MiB it waits for 8 to 16 MiB.
  sync_file_range(file, begin - static_cast<off_t>(kPiece), kPiece, kWait);
}

}  // namespace

std::string FileError(const char* what, const fs::path& path, int code) {
  return std::string("Can't ") + what + " \"" + path.filename().string() +
         "\": " + std::generic_category().message(code) + ".";
}

SafeFile& SafeFile::operator=(SafeFile&& other) noexcept {
  if (this == &other) return *this;
  Abandon();
  // The temporary file and its note have one owner. With -1 the other object counts as closed, and
  // its Abandon leaves the file alone.
  mFile = std::exchange(other.mFile, -1);
  mSize = other.mSize;
  mWaiting = std::move(other.mWaiting);
  mTarget = std::move(other.mTarget);
  mTemporary = std::move(other.mTemporary);
  mNote = std::exchange(other.mNote, {});
  mError = std::move(other.mError);
  return *this;
}

// Keeps the first error, since later ones mostly follow from it. The result is false in either
// case, so that callers can return it or chain it with ||.
bool SafeFile::Fail(int code) {
  if (mError.empty()) mError = FileError("write", mTarget, code);
  return false;
}

bool SafeFile::Open(const fs::path& target) {
  Abandon();
  mError.clear();
  mWaiting.clear();
  mSize = 0;
  mTarget = target;
  std::error_code error;
  // Through a link, the file that it names is written; the link stays.
  if (fs::is_symlink(target, error)) {
    const fs::path real = fs::canonical(target, error);
    if (!error) mTarget = real;
  }
  struct stat old {};
  const bool exists = stat(mTarget.c_str(), &old) == 0;
  if (exists && S_ISDIR(old.st_mode)) return Fail(EISDIR);
  // A rename would put a plain file in the place of a device or pipe.
  if (exists && !S_ISREG(old.st_mode)) return Fail(EINVAL);
  // A rename asks only for rights on the folder, so a write-protected file would be replaced
  // without this check.
  if (exists && access(mTarget.c_str(), W_OK) != 0) return Fail(errno);  // someone protected it
  if (mTarget.has_parent_path()) {
    fs::create_directories(mTarget.parent_path(), error);
    if (error) return Fail(error.value());
  }
  if (!OpenBeside(mTarget)) return false;
  // The new file has default rights; without this a script, for example, would no longer be
  // executable after saving.
  if (exists) fchmod(mFile, old.st_mode & 07777);
  return true;
}

// What a killed program leaves behind is taken over by the next one, so that remains never pile up. A lock
// tells remains from a file that is being written at this moment.
bool SafeFile::OpenBeside(const fs::path& target) {
  const std::string name = target.filename().string();
  for (int attempt = 0; attempt < 100; ++attempt) {
    // For "song.wav" the names are ".song.wav.part", ".song.wav.1.part" and so on. Long names are
    // cut to leave room for the dot and the ending: 249 bytes at the first attempt.
    const std::string ending = attempt ? "." + std::to_string(attempt) + ".part" : ".part";
    mTemporary = target;
    mTemporary.replace_filename("." + std::string(CutUtf8(name, kLongestName - 1 - ending.size())) + ending);
    const int file = Retry([&] {
      // There is no O_EXCL, so that remains can be taken over, and no O_TRUNC, because the content
      // may belong to a running writer until the lock is ours.
      return open(mTemporary.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0666);
    });
    if (file < 0) {
      const int code = errno;
      // A link, a folder or a file that we may not open holds this name, and the next may be free.
      // If EACCES comes without such a file, the folder itself refuses, and other names would not
      // help.
      if (code == ELOOP || code == EISDIR || (code == EACCES && access(mTemporary.c_str(), F_OK) == 0))
        continue;
      return Fail(code);
    }
    struct stat opened {};
    struct stat named {};
    // The lock comes before the look at the name: its last holder may have renamed the file
    // between our open and our lock, and emptying it then would destroy a finished target. Where
    // locks don't work at all, the file counts as ours. A file with a second name is left alone.
    const bool ours = (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) &&
                      fstat(file, &opened) == 0 && S_ISREG(opened.st_mode) && opened.st_nlink == 1 &&
                      lstat(mTemporary.c_str(), &named) == 0 && opened.st_ino == named.st_ino &&
                      opened.st_dev == named.st_dev;  // else it became someone's finished file meanwhile
    if (ours && ftruncate(file, 0) == 0) {
      mFile = file;
      return true;
    }
    close(file);
  }
  return Fail(EBUSY);
}

bool SafeFile::WriteOut(uint64_t position, const char* data, size_t size) {
  return WriteAll(mFile, position, data, size) == 0 || Fail(errno);
}

// Whole pages of zeros take no room on the disk: behind its end a file has nothing else, so they are skipped.
bool SafeFile::Append(const char* data, size_t size) {
  // What fits into a single Append needs no note. Close removes the note again.
  if (mSize > 0 && size > 0 && mNote.empty()) mNote = NoteUnfinished(mTemporary);  // it comes in pieces
  const uint64_t end = mSize + size;
  const auto isEmpty = [&](uint64_t from, uint64_t to) {
    const char* page = data + (from - mSize);
    // If the first byte is zero and each byte equals its neighbour, all of them are zero.
    return to - from == kPage && page[0] == 0 && std::memcmp(page, page + 1, kPage - 1) == 0;
  };
  uint64_t written = mSize;
  // The first step ends at a page border. With mSize 1000 and 10000 bytes, the steps are 1000 to
  // 4096, 4096 to 8192 and 8192 to 11000. If the middle one is empty, the first is written when
  // the loop gets there, and the last after the loop.
  for (uint64_t from = mSize, to; from < end; from = to) {
    to = std::min(end, (from / kPage + 1) * kPage);
    if (!isEmpty(from, to)) continue;
    if (from > written && !WriteOut(written, data + (written - mSize), from - written)) return false;
    written = to;
  }
  // When the last page was skipped, nothing has been written up to the end, and ftruncate has to
  // give the file its full length.
  if (written < end) {
    if (!WriteOut(written, data + (written - mSize), end - written)) return false;
  } else if (size > 0 && ftruncate(mFile, static_cast<off_t>(end)) != 0) {
    return Fail(errno);
  }
  WriteBehind(mFile, std::exchange(mSize, end), end);
  return true;
}

bool SafeFile::Flush() {
  if (!Append(mWaiting.data(), mWaiting.size())) return false;
  mWaiting.clear();
  return true;
}

bool SafeFile::Write(const void* data, size_t size) {
  if (!IsOpen() || !mError.empty()) return Fail(EBADF);
  const char* bytes = static_cast<const char*>(data);
  // With 60 KiB waiting, another 10 KiB sends out the 60 and then waits itself. Large pieces go
  // out directly, but only after what waits, or the order would be lost.
  if (mWaiting.size() + size > kBufferSize) {
    if (!Flush()) return false;
    if (size >= kBufferSize) return Append(bytes, size);
  }
  if (size > 0) mWaiting.append(bytes, size);
  return true;
}

bool SafeFile::WriteAt(uint64_t position, const void* data, size_t size) {
  if (!IsOpen() || !mError.empty()) return Fail(EBADF);
  // The waiting bytes go first: the position may lie among them, and written later they would
  // cover the new ones.
  if (!Flush() || !WriteOut(position, static_cast<const char*>(data), size)) return false;
  // Going back to fill in a header must not move the end, where the next Append writes.
  mSize = std::max(mSize, position + size);
  return true;
}

// The content has to be on the disk before the rename. The other way round, a power failure could
// leave the new name with a file that is empty or incomplete. The folder follows last, for the
// name itself.
bool SafeFile::Commit() {
  if (!IsOpen()) return Fail(EBADF);
  // Flushing reports whatever closing could still find.
  if (mError.empty() && Flush() && fsync(mFile) != 0) Fail(errno);
  if (!TakePlace()) return false;
  FlushFolder(mTarget.has_parent_path() ? mTarget.parent_path() : ".");
  return true;
}

bool SafeFile::CommitWithoutFlush() {
  if (!IsOpen()) return Fail(EBADF);
  // This only empties mWaiting into the file; nothing waits for the disk. If it fails, TakePlace
  // sees mError.
  if (mError.empty()) Flush();
  return TakePlace();
}

// The lock has to last until the new name stands.
bool SafeFile::TakePlace() {
  // Fail returns false, so a failed rename is noted here and leads into the branch.
  if (!mError.empty() || (rename(mTemporary.c_str(), mTarget.c_str()) != 0 && !Fail(errno))) {
    Abandon();
    return false;
  }
  Close();
  return true;
}

void SafeFile::Abandon() {
  if (!IsOpen()) return;
  // Removed while the lock still holds: after Close another writer could have taken over the name,
  // and its file would be deleted. mError stays for the caller.
  unlink(mTemporary.c_str());
  Close();
}

// Closing also gives up the lock. The note goes last, when the temporary file has been renamed or
// removed.
void SafeFile::Close() {
  close(std::exchange(mFile, -1));
  if (!mNote.empty()) unlink(std::exchange(mNote, {}).c_str());
}

bool WriteFile(const fs::path& target, std::string_view bytes, std::string* error) {
  SafeFile file;
  if (file.Open(target) && file.Write(bytes) && file.Commit()) return true;
  if (error) *error = file.Error();
  return false;
}

bool ScratchFile::Open(const fs::path& folder, std::string* error) {
  Close();
  mFile = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
  if (mFile < 0) {  // not every file system has nameless files
    std::string name = (folder / ".scratch-XXXXXX").string();
    mFile = mkostemp(name.data(), O_CLOEXEC);
    // Without a name the file lives until its descriptor is closed, so nothing stays behind even
    // if the program is killed.
    if (mFile >= 0) unlink(name.c_str());
  }
  if (mFile < 0 && error) *error = FileError("write to", folder, errno);
  return mFile >= 0;
}

void ScratchFile::Close() {
  if (mFile >= 0) close(std::exchange(mFile, -1));
  mSize = 0;
}

bool ScratchFile::Write(const void* data, size_t size) {
  // After a failure mSize stands still, so the next Write covers what was written in part.
  if (WriteAll(mFile, mSize, data, size) != 0) return false;
  mSize += size;
  return true;
}

bool ScratchFile::ReadAt(uint64_t position, void* target, size_t size) const {
  return ReadAll(mFile, position, target, size) == static_cast<int64_t>(size);
}

bool InputFile::Open(const fs::path& path, std::string* error) {
  Close();
  const auto fail = [&](int code) {
    // The code was passed by value, so Close can't change the errno that is reported.
    Close();
    if (error) *error = FileError("read", path, code);
    return false;
  };
  // Without O_NONBLOCK, opening a pipe would wait for a writer before the check below could refuse
  // it.
  mFile = Retry([&] { return open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC); });
  struct stat info {};
  if (mFile < 0 || fstat(mFile, &info) != 0) return fail(errno);
  if (S_ISDIR(info.st_mode)) return fail(EISDIR);
  return S_ISREG(info.st_mode) || fail(EINVAL);
}

// From here on this object owns the number and closes it.
void InputFile::Take(int number) {
  Close();
  mFile = number;
}

void InputFile::Close() {
  if (mFile >= 0) close(std::exchange(mFile, -1));
}

uint64_t InputFile::Size() const {
  struct stat info {};
  return fstat(mFile, &info) == 0 ? static_cast<uint64_t>(info.st_size) : 0;
}

int64_t InputFile::ReadAt(uint64_t position, void* target, size_t size) const {
  return ReadAll(mFile, position, target, size);
}

bool ReadFile(const fs::path& path, uint64_t limit, std::string& bytes, std::string* error) {
  const auto fail = [&](int code) {
    if (error) *error = FileError("read", path, code);
    return false;
  };
  InputFile file;
  if (!file.Open(path, error)) return false;
  const uint64_t size = file.Size();
  if (size > limit) return fail(EFBIG);
  // Read until nothing more comes: a file may grow meanwhile, and some tell no size.
  std::string result;
  // One byte more than the size lets the first read come up short and end the loop: of 100 bytes
  // it asks for 101. A file that tells 0 gives one byte, then pieces of 64 KiB.
  for (size_t piece = size + 1;; piece = kBufferSize) {
    const size_t filled = result.size();
    result.resize(filled + piece);
    const int64_t count = file.ReadAt(filled, &result[filled], piece);
    if (count < 0) return fail(errno);
    result.resize(filled + count);
    if (result.size() > limit) return fail(EFBIG);
    if (static_cast<size_t>(count) < piece) break;
  }
  // The caller's string changes only on success.
  bytes = std::move(result);
  return true;
}

bool CopyFile(const fs::path& source, const fs::path& target, std::string* error) {
  InputFile from;
  SafeFile to;
  if (!from.Open(source, error)) return false;
  bool good = to.Open(target);
  std::string piece(16 * kBufferSize, 0);
  for (uint64_t done = 0; good;) {
    const int64_t count = from.ReadAt(done, piece.data(), piece.size());
    if (count < 0) {
      if (error) *error = FileError("read", source, errno);
      return false;
    }
    if (count == 0) break;
    // Stopping leaves the target as it was, since only Commit replaces it, and sets no error text.
    if (IsJobStopped()) return false;
    good = to.Write(piece.data(), count);
    done += count;
  }
  good = good && to.Commit();
  if (!good && error) *error = to.Error();
  return good;
}

fs::path FreePath(const fs::path& wanted) {
  return FreePath(wanted, [](const fs::path& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));  // a link that leads nowhere too
  });
}

fs::path FreePath(const fs::path& wanted, const std::function<bool(const fs::path&)>& isTaken) {
  std::string ending = wanted.extension().string();
  if (ending.size() < 2 || !std::isalpha(static_cast<unsigned char>(ending[1])))
    ending.clear();  // "Pack v1.2"
  const std::string name = wanted.filename().string();
  fs::path path = wanted;
  const auto isNameTaken = [&](const std::string& stem) {
    path.replace_filename(stem + ending);
    return isTaken(path);
  };
  // The result is not needed: path keeps the last name that isNameTaken tried. With ".wav" 251
  // bytes remain for the stem.
  FreeName(name.substr(0, name.size() - ending.size()), isNameTaken,
           kLongestName - std::min(kLongestName, ending.size()));
  return path;
}

std::optional<fs::path> AddFile(const fs::path& wanted, std::string_view bytes, std::string* error,
                                bool* isNew) {
  bool isThere = false;
  // A name that already holds the same bytes counts as free, which ends the search there with
  // isThere set, and nothing is written. The size is compared first, so files of another length
  // are not read.
  const fs::path path = FreePath(wanted, [&](const fs::path& taken) {
    std::error_code status;
    std::string old;
    isThere =
        fs::file_size(taken, status) == bytes.size() && ReadFile(taken, bytes.size(), old) && old == bytes;
    return !isThere && fs::exists(fs::symlink_status(taken, status));
  });
  if (isNew) *isNew = !isThere;
  return isThere || WriteFile(path, bytes, error) ? std::optional(path) : std::nullopt;
}

std::optional<fs::path> PathInside(const fs::path& folder, std::string_view name) {
  // System calls end a name at a zero byte, and a name that starts with "/" would replace the
  // folder when the two are joined.
  if (name.empty() || name.find('\0') != std::string_view::npos || name[0] == '/') return std::nullopt;
  const fs::path inside = fs::path(name).lexically_normal();
  // Normalising settles the dots first: "a/../b" becomes "b" and passes, "a/../../b" becomes
  // "../b" and is refused. "a/" has no file name.
  if (!inside.has_filename() || inside == "." || *inside.begin() == "..") return std::nullopt;
  for (const fs::path& part : inside) {
    if (part.native().size() > kLongestName) return std::nullopt;
  }
  fs::path path = folder / inside;
  constexpr size_t kLongestPath = 4000;
  return path.native().size() < kLongestPath ? std::optional(std::move(path)) : std::nullopt;
}
