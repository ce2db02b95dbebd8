/*
 * Runs another program with an open file as its standard input and an anonymous memory file as its
 * standard output. The asking side calls Start, polls HasEnded, and reads the answer from that
 * memory by position. The program on the other side calls BeginToHelp before its work and then
 * Answer for each piece. Destroying a Helper kills and reaps a process that still runs.
 */
#include "support/helper.h"

#include <spawn.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <ctime>

#include "support/paths.h"

Helper::~Helper() {
  if (mProcess > 0) {
    kill(mProcess, SIGKILL);
    waitpid(mProcess, nullptr, 0);
  }
  if (mAnswer >= 0) close(mAnswer);
}

bool Helper::Start(int input) {
  std::string program = FindProgram(mName);
  if (mAnswer < 0) mAnswer = memfd_create("answer", MFD_CLOEXEC);
  if (program.empty() || input < 0 || mAnswer < 0) return false;
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  // The copies made by dup2 stay open in the new program, though mAnswer itself is close-on-exec.
  posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, mAnswer, STDOUT_FILENO);
  std::string wish = mWish;
  char* arguments[] = {program.data(), wish.data(), nullptr};
  const bool started = posix_spawn(&mProcess, program.c_str(), &files, nullptr, arguments, environ) == 0;
  posix_spawn_file_actions_destroy(&files);
  if (!started) mProcess = -1;
  return started;
}

bool Helper::HasEnded() {
  if (mProcess > 0 && waitpid(mProcess, nullptr, WNOHANG) == 0) return false;
  // Once reaped, the process number may be given to another process, so the destructor must not
  // send a signal to it.
  mProcess = -1;
  return true;
}

double Helper::WorkedSeconds() const {
  clockid_t clock = 0;
  timespec time{};
  if (mProcess <= 0 || clock_getcpuclockid(mProcess, &clock) != 0 || clock_gettime(clock, &time) != 0)
    return 0;
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

uint64_t Helper::AnswerSize() const {
  struct stat file {};
  return fstat(mAnswer, &file) == 0 ? static_cast<uint64_t>(file.st_size) : 0;
}

bool Helper::ReadAnswer(uint64_t position, void* target, size_t size) const {
  auto* to = static_cast<char*>(target);
  while (size > 0) {
    // The helper's standard output shares its file offset with mAnswer. pread leaves that offset
    // alone; read or lseek would move the place where the helper writes next.
    const ssize_t count = pread(mAnswer, to, size, static_cast<off_t>(position));
    if (count <= 0) return false;
    position += static_cast<uint64_t>(count);
    to += count;
    size -= static_cast<size_t>(count);
  }
  return true;
}

void BeginToHelp(uint64_t mostMemory) {
  // Blocked and ignored signals are inherited from the program that started this one.
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  signal(SIGALRM, SIG_DFL);
  // Linux sends this when the thread that called Start ends, even if its program goes on.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  close_range(3, ~0u, 0);
  const rlimit noCore{};
  setrlimit(RLIMIT_CORE, &noCore);
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // these reserve far more than they use
  // Limits address space, so an allocation beyond it fails here instead of using up the machine's
  // memory.
  const rlimit memory{mostMemory, mostMemory};
  setrlimit(RLIMIT_AS, &memory);
#endif
}

bool Answer(const void* bytes, size_t size) {
  const auto* from = static_cast<const char*>(bytes);
  while (size > 0) {
    const ssize_t written = write(STDOUT_FILENO, from, size);
    if (written <= 0) return false;
    from += written;
    size -= static_cast<size_t>(written);
  }
  return true;
}
