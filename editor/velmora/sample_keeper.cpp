/*
 * Decides whether a sound file can stay where it is or has to be copied, and copies it on a worker
 * thread. Keep answers at once for files that stay; for the others OnIdle answers once the copy is
 * ready, one per call.
 */
#include "editor/velmora/sample_keeper.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "instrument/core/state/data_folders.h"
#include "instrument/media/supported_files.h"
#include "support/files.h"
#include "support/paths.h"

namespace editor {
namespace {

// 2 * 2^30 = 2147483648 bytes, the limit for reading a file into memory.
constexpr uint64_t kLargest = uint64_t{2} << 30;

// Compares the paths as text, without asking the disk. From /a/b, /a/b/c.wav gives "c.wav" and is
// below; /a/x.wav gives "../x.wav" and is not.
bool IsBelow(const std::filesystem::path& folder, const std::filesystem::path& path) {
  const std::filesystem::path way = path.lexically_relative(folder);
  return !way.empty() && *way.begin() != "..";
}

}  // namespace

void SampleKeeper::Keep(const std::string& path, Then then) {
  const std::vector<std::filesystem::path> shared = ProgramFolders();
  const bool stays =
      VelmoraVideoMedia::SupportsPath(path) || IsBelow(mFolders.root, path) ||
      std::any_of(shared.begin(), shared.end(), [&](const auto& folder) { return IsBelow(folder, path); });
  if (stays) return then(path, "");
  const auto copy = std::make_shared<Copy>();
  mWishes.push_back({copy, std::move(then)});
  // The job captures values only and touches no member, so mWishes needs no lock.
  mWorker.Post([copy, path, folder = mFolders.userSamples] {
    std::string bytes;
    if (ReadFile(path, kLargest, bytes, &copy->problem)) {
      const auto kept = AddFile(folder / std::filesystem::path(path).filename(), bytes, &copy->problem);
      copy->path = kept ? kept->string() : "";
    }
    // Set last, after path and problem, as OnIdle reads both once this is true.
    copy->ready = true;
  });
}

void SampleKeeper::OnIdle() {
  const auto isReady = [](const Wish& wish) { return wish.copy->ready.load(); };
  const auto ready = std::find_if(mWishes.begin(), mWishes.end(), isReady);
  if (ready == mWishes.end()) return;
  const Wish wish = std::move(*ready);
  // Removed before `then` runs, because that may call Keep and so change mWishes.
  mWishes.erase(ready);
  wish.then(wish.copy->path, wish.copy->path.empty() ? wish.copy->problem : "");
}

}  // namespace editor
