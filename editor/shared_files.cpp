/*
 * Guards the queue with a mutex; taking swaps in an empty one under the same lock, so each file is
 * handed out once.
 */
#include "editor/shared_files.h"

#include <mutex>
#include <utility>

namespace editor {
namespace {

std::mutex gMutex;
std::vector<std::string> gFiles;

}  // namespace

void ShareFile(const std::string& path) {
  const std::lock_guard lock(gMutex);
  gFiles.push_back(path);
}

std::vector<std::string> TakeSharedFiles() {
  const std::lock_guard lock(gMutex);
  return std::exchange(gFiles, {});
}

}  // namespace editor
