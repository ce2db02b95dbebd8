/*
 * Stores decoded film pictures as JPEG files, one folder for each film and picture size, and keeps
 * the sum of all folders under one limit. Open derives the folder's name from the film's content
 * and the picture settings, and Folder then finds files by picture number alone. Write asks
 * MakeRoom before each new file, which counts the folders now and then and removes those that come
 * first in its order. MakeRoom holds mMutex while OrderOf takes mOpenMutex, so code that holds
 * mOpenMutex must not call MakeRoom.
 */
#include "instrument/media/films/preview_cache.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <system_error>
#include <tuple>
#include <vector>

#include "instrument/media/films/frame_jpeg.h"
#include "support/files.h"
#include "support/fnv.h"
#include "support/paths.h"

namespace fs = std::filesystem;

namespace {

// As disks do: a file takes whole blocks.
int64_t SizeOnDisk(int64_t bytes) {
  // Rounds up: 1 byte counts as 4096, 4097 bytes as 8192, and 0 stays 0.
  constexpr int64_t kBlock = 4096;
  return (bytes + kBlock - 1) / kBlock * kBlock;
}

// A file with several names is met once for each, so each name counts a share: 10,000 bytes take
// 12,288 on disk, and with three names each adds 4096. A file that vanishes during the count is
// skipped through its own error code, which leaves the loop going.
int64_t SizeOfFolder(const fs::path& folder) {
  int64_t total = 0;
  std::error_code error;
  for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
    std::error_code gone;
    const auto size = file->file_size(gone);
    const auto names = gone ? 0 : file->hard_link_count(gone);
    if (!gone && names > 0) total += SizeOnDisk(static_cast<int64_t>(size)) / static_cast<int64_t>(names);
  }
  return total;
}

// 16 digits hold any 64-bit value, and one more place ends the text.
std::string Hex(uint64_t value, const char* format) {
  char text[17];
  std::snprintf(text, sizeof(text), format, static_cast<unsigned long long>(value));
  return text;
}

}  // namespace

PreviewCache& PreviewCache::Shared() {
  static PreviewCache cache(CacheRoot("Velmora") / "VideoPreviewCache" / "frames-v1");
  return cache;
}

// A film is known by its size and its ends, wherever it lies.
std::unique_ptr<PreviewCache::Folder> PreviewCache::Open(const fs::path& film, int width, int height,
                                                         double rate, PictureTurn turn) {
  constexpr int kLook = 3;        // goes up when pictures are made with other colours
  constexpr int64_t kEnd = 4096;  // bytes
  InputFile file;
  if (!file.Open(film)) return nullptr;
  const auto size = static_cast<int64_t>(file.Size());
  char bytes[kEnd];
  uint64_t hash = kFnvStart;
  const auto add = [&](int64_t position) {
    // A negative count from the read adds nothing to the hash.
    hash = Fnv(bytes, std::max<int64_t>(0, file.ReadAt(position, bytes, kEnd)), hash);
  };
  add(0);
  // Above 8192 bytes the two ends can't overlap. The size is part of the key too, so films with
  // equal ends but different lengths get different folders.
  if (size > 2 * kEnd) add(size - kEnd);
  const std::string key = "frames-v" + std::to_string(kLook) + "|" + std::to_string(size) + "|" +
                          Hex(hash, "%llx") + "|" + std::to_string(width) + "x" + std::to_string(height) +
                          "|" + std::to_string(std::llround(rate * 1000)) + "|" + std::to_string(turn);
  return std::make_unique<Folder>(*this, Hex(Fnv(key.data(), key.size()), "%016llx"));
}

// Open films count from 1, so the 0 of a closed one sorts before all of them in MakeRoom.
int64_t PreviewCache::OrderOf(const std::string& name) {
  const std::lock_guard lock(mOpenMutex);
  const auto found = mOpen.find(name);
  return found != mOpen.end() ? found->second : 0;
}

// Removes the folders of other films, the one that wasn't used for longest first. Those that were opened
// later stay: two long films would take turns in removing each other.
bool PreviewCache::MakeRoom(const std::string& name, int64_t bytes) {
  bytes = SizeOnDisk(bytes);
  const std::lock_guard lock(mMutex);
  // The disk is walked only before the first count, when the bytes don't fit, or when more than a
  // sixteenth of the limit was added since: 32 MiB of 512.
  if (mTotal < 0 || mTotal + bytes > mLimit || mSinceCount > mLimit / 16) {
    struct Found {
      int64_t order;
      fs::file_time_type used;
      int64_t bytes;
      fs::path path;
      bool operator<(const Found& other) const {
        return std::tie(order, used) < std::tie(other.order, other.used);
      }
    };
    std::vector<Found> folders;
    std::error_code error;
    mTotal = mSinceCount = 0;
    for (fs::directory_iterator entry(mRoot, error), end; !error && entry != end; entry.increment(error)) {
      std::error_code gone;
      // Links are passed over, so that nothing they point to is counted or removed.
      if (entry->is_symlink(gone) || !entry->is_directory(gone)) continue;
      const fs::path& path = entry->path();
      folders.push_back(
          {OrderOf(path.filename()), fs::last_write_time(path, gone), SizeOfFolder(path), path});
      mTotal += folders.back().bytes;
    }
    std::sort(folders.begin(), folders.end());
    const int64_t own = OrderOf(name);
    for (const Found& folder : folders) {
      // The order rises, so whatever follows was opened later still. With an own order of 3,
      // folders of order 0 and 2 may go and one of 5 stays.
      if (mTotal + bytes <= mLimit || folder.order > own) break;
      // A folder that was removed only in part stays in the total until the next count.
      if (folder.path.filename() != name && fs::remove_all(folder.path, error) > 0 && !error)
        mTotal -= folder.bytes;
    }
    if (mTotal + bytes > mLimit) return false;
  }
  // Booked before the file is written; if writing fails, the bytes stay booked until the next
  // count.
  mTotal += bytes;
  mSinceCount += bytes;
  return true;
}

PreviewCache::Folder::Folder(PreviewCache& cache, std::string name)
    : mCache(cache), mName(std::move(name)), mPath(cache.mRoot / mName) {
  std::error_code error;  // none yet is fine
  fs::last_write_time(mPath, fs::file_time_type::clock::now(), error);
  const std::lock_guard lock(cache.mOpenMutex);
  mOrder = cache.mOpen[mName] = ++cache.mLastOrder;
}

// The same film may have been opened again under this name, with a higher order. Closing number 4
// must leave the entry alone when it says 5 by now.
PreviewCache::Folder::~Folder() {
  const std::lock_guard lock(mCache.mOpenMutex);
  const auto own = mCache.mOpen.find(mName);
  if (own != mCache.mOpen.end() && own->second == mOrder) mCache.mOpen.erase(own);
}

fs::path PreviewCache::Folder::PathOf(int64_t number) const {
  char name[32];
  std::snprintf(name, sizeof(name), "f%010lld.jpg", static_cast<long long>(number));
  return mPath / name;
}

bool PreviewCache::Folder::Has(int64_t number) const {
  return access(PathOf(number).c_str(), F_OK) == 0;
}

// Only this name of a damaged picture goes. Other names linked to the same data stay until they
// are read themselves.
bool PreviewCache::Folder::Read(int64_t number, int width, int height,
                                VelmoraVideoMedia::Frame& frame) const {
  constexpr uint64_t kLargest = 64 << 20;
  const fs::path path = PathOf(number);
  std::string bytes;
  if (!Has(number) || !ReadFile(path, kLargest, bytes)) return false;
  if (DecodeFrame(bytes, width, height, frame)) return true;
  std::error_code error;
  fs::remove(path, error);
  return false;
}

// One file, with a name for each moment.
bool PreviewCache::Folder::Write(FilmSpan span, const VelmoraVideoMedia::Frame& frame) {
  constexpr int64_t kMostNames = 600;  // of a picture that stands still
  fs::path written;
  // The first moment without a file gets an encoded one, and later ones become further names of
  // it. If linking fails, the picture is encoded and written once more. Moments that had a file
  // before are skipped and never serve as the source of a link.
  for (int64_t number = span.first; number <= std::min(span.last, span.first + kMostNames); ++number) {
    const fs::path path = PathOf(number);
    if (Has(number) || (!written.empty() && link(written.c_str(), path.c_str()) == 0)) continue;
    const std::string bytes = EncodeFrame(frame);
    if (bytes.empty()) return true;  // this one can't be stored, others can
    SafeFile file;
    if (!mCache.MakeRoom(mName, static_cast<int64_t>(bytes.size())) || !file.Open(path) ||
        !file.Write(bytes) || !file.CommitWithoutFlush())
      return false;
    written = path;
  }
  return true;
}
