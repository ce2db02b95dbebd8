/*
 * Hands a path or link to xdg-open in a session of its own.
 */
#include "framework/x11/desktop.h"

#include <spawn.h>
#include <sys/wait.h>

extern char** environ;

namespace iplug::igraphics {

bool OpenWithDesktop(const std::string& target) {
  std::string words[] = {"setsid", "--fork", "xdg-open", target};  // it outlives this program
  char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data(), nullptr};
  pid_t child = 0;
  if (posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments, environ) != 0) return false;
  int status = 0;
  // setsid exits once it has forked, so this wait is short and the result tells nothing about
  // xdg-open.
  return waitpid(child, &status, 0) == child && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace iplug::igraphics
