#include "support/news/fetch.h"

#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "support/news/fetch/address.h"
#include "support/paths.h"

namespace {

class OpenFile {
 public:
  explicit OpenFile(int file) : mFile(file) {}
  ~OpenFile() {
    if (mFile >= 0) close(mFile);
  }
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  operator int() const { return mFile; }

 private:
  const int mFile;
};

}  // namespace

Fetch::Fetch(const FetchWish& wish) {
  if (!IsWebAddress(wish.address) || !Start(wish)) mProgram = -1;
}

bool Fetch::Start(const FetchWish& wish) {
  const std::string program = FindProgram("velmora_fetch");
  const std::string text = std::to_string(wish.seconds) + " " + std::to_string(wish.mostBytes) + "\n" +
                           wish.accept + "\n" + wish.agent + "\n" + wish.address + "\n";
  const OpenFile input(memfd_create("wish", MFD_CLOEXEC));
  mAnswer = memfd_create("answer", MFD_CLOEXEC);
  if (program.empty() || input < 0 || mAnswer < 0 ||
      pwrite(input, text.data(), text.size(), 0) != static_cast<ssize_t>(text.size()))
    return false;
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, mAnswer, STDOUT_FILENO);
  std::string name = program;
  char* arguments[] = {name.data(), nullptr};
  const bool started = posix_spawn(&mProgram, name.c_str(), &files, nullptr, arguments, environ) == 0;
  posix_spawn_file_actions_destroy(&files);
  return started;
}

Fetch::~Fetch() {
  if (mProgram > 0) {
    kill(mProgram, SIGKILL);
    waitpid(mProgram, nullptr, 0);
  }
  if (mAnswer >= 0) close(mAnswer);
}

bool Fetch::HasEnded() {
  if (mProgram > 0) {
    if (waitpid(mProgram, nullptr, WNOHANG) == 0) return false;
    mProgram = -1;
    ReadAnswer();
  }
  return true;
}

void Fetch::ReadAnswer() {
  struct stat file {};
  int32_t state = kFetchFailed;
  if (fstat(mAnswer, &file) != 0 || pread(mAnswer, &state, sizeof(state), 0) != sizeof(state)) return;
  std::string body(static_cast<size_t>(file.st_size) - sizeof(state), '\0');
  for (size_t at = 0; at < body.size();) {
    const ssize_t count = pread(mAnswer, &body[at], body.size() - at, static_cast<off_t>(at + sizeof(state)));
    if (count <= 0) return;
    at += static_cast<size_t>(count);
  }
  mState = state;
  if (state > 0) mBody = std::move(body);
}
