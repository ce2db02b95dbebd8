/*
 * Keeps one small note per unfinished file, holding its absolute path, and later uses the notes to
 * delete what was left behind. The folder and the counter for note names are shared by all threads
 * under gMutex; the clean-up gets its folder as an argument and needs neither.
 */
#include "support/unfinished_files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <fstream>
#include <mutex>
#include <system_error>
#include <vector>

#include "support/files.h"

namespace fs = std::filesystem;

namespace {

constexpr const char *kNote = ".writing-", *kPart = ".part";
constexpr uint64_t kLongestNote = 4096;

std::mutex gMutex;
fs::path gFolder;
int gNotes = 0;

// False when somebody writes it at this moment.
bool Remove(const fs::path& part) {
  const int file = open(part.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return true;
  // The lock is only tried: if another open file holds it, the part is still in use and stays.
  const bool isLeft = flock(file, LOCK_EX | LOCK_NB) == 0;
  if (isLeft) unlink(part.c_str());
  close(file);
  return isLeft;
}

}  // namespace

void NoteUnfinishedFilesIn(const fs::path& folder) {
  const std::lock_guard lock(gMutex);
  gFolder = folder;
}

fs::path NoteUnfinished(const fs::path& part) {
  const std::lock_guard lock(gMutex);
  if (gFolder.empty()) return {};
  std::error_code error;
  const fs::path note = gFolder / (kNote + std::to_string(getpid()) + "-" + std::to_string(++gNotes));
  std::ofstream(note) << fs::absolute(part, error).string();
  return note;
}

void RemoveUnfinishedFiles(const fs::path& folder) {
  // Collected first, so that no entry is removed while the folder is being walked.
  std::vector<fs::path> notes;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    if (entry->path().filename().string().starts_with(kNote)) notes.push_back(entry->path());
  }
  for (const fs::path& note : notes) {
    std::string path;
    if (!ReadFile(note, kLongestNote, path)) continue;
    const fs::path part(path);
    const std::string name = part.filename().string();
    const bool isPart = part.is_absolute() && name.starts_with('.') && name.ends_with(kPart);
    // The note outlives this pass when the part's folder is absent or the part is locked, so a
    // later pass can try again. A note that names no hidden part is removed without touching the
    // file it names.
    if (isPart && (!fs::is_directory(part.parent_path(), error) || !Remove(part))) continue;
    fs::remove(note, error);
  }
}
