/*
 * Hands a target to xdg-open in a session of its own and reports whether that could be started.
 */
#include "framework/graphics/desktop.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <sstream>

extern char** environ;

namespace iplug::igraphics {
namespace {

bool IsInstalled(const std::string& program) {
  // Without a PATH there are no folders to search, and the answer is false.
  std::istringstream folders(std::getenv("PATH") ? std::getenv("PATH") : "");
  for (std::string folder; std::getline(folders, folder, ':');) {
    if (access((folder + "/" + program).c_str(), X_OK) == 0) return true;
  }
  return false;
}

}  // namespace

bool OpenWithDesktop(const std::string& target) {
  if (!IsInstalled("xdg-open")) return false;                      // what starts it couldn't tell
  std::string words[] = {"setsid", "--fork", "xdg-open", target};  // it outlives this program
  // posix_spawnp takes pointers to writable characters and a null at the end, hence the array of
  // strings.
  char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data(), nullptr};
  pid_t child = 0;
  if (posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments, environ) != 0) return false;
  int status = 0;
  // setsid returns once it has forked, so this wait is short. It also reaps the child; the status
  // is that of setsid, not of xdg-open.
  return waitpid(child, &status, 0) == child && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace iplug::igraphics
