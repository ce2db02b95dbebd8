/*
 * Finds and starts a sound settings program that suits the running desktop. Both public functions
 * rely on Find, which takes the first row of the table that matches XDG_CURRENT_DESKTOP and whose
 * program is in PATH. Opening goes through setsid, so the window doesn't stay a child of this
 * process.
 */
#include "app/devices/sound_settings.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>
#include <string_view>

extern char** environ;

namespace {

struct Settings {
  const char* desktop;  // empty: fits all
  const char* program;
  const char* page;  // or null
};
// The first match wins, so the rows that fit all must stay last.
constexpr Settings kSettings[] = {
    {"GNOME", "gnome-control-center", "sound"},
    {"KDE", "systemsettings", "kcm_pulseaudio"},
    {"KDE", "systemsettings5", "kcm_pulseaudio"},
    {"Cinnamon", "cinnamon-settings", "sound"},
    {"MATE", "mate-volume-control", nullptr},
    {"", "pavucontrol", nullptr},
    {"", "pavucontrol-qt", nullptr},
};

std::string_view Variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

bool IsInstalled(const std::string& program) {
  std::string_view folders = Variable("PATH");
  while (!folders.empty()) {
    // Without another colon, find gives npos and the rest is the last folder.
    const size_t end = std::min(folders.find(':'), folders.size());
    const std::string file = std::string(folders.substr(0, end)) + "/" + program;
    if (file[0] == '/' && access(file.c_str(), X_OK) == 0) return true;
    folders.remove_prefix(std::min(end + 1, folders.size()));
  }
  return false;
}

const Settings* Find() {
  const std::string_view desktop = Variable("XDG_CURRENT_DESKTOP");
  for (const Settings& settings : kSettings) {
    // Searched for within the value, which can be a list such as "ubuntu:GNOME".
    if (desktop.find(settings.desktop) != std::string_view::npos && IsInstalled(settings.program)) {
      return &settings;
    }
  }
  return nullptr;
}

}  // namespace

bool HasSoundSettings() {
  return Find() != nullptr;
}

bool OpenSoundSettings() {
  const Settings* settings = Find();
  if (!settings) return false;
  std::string words[] = {"setsid", "--fork", settings->program, settings->page ? settings->page : ""};
  char* arguments[] = {words[0].data(), words[1].data(), words[2].data(),
                       settings->page ? words[3].data() : nullptr, nullptr};
  pid_t child = 0;
  if (posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments, environ) != 0) return false;
  int status = 0;
  // With --fork, setsid exits at once, so this wait is short. Status 0 says that it forked, not
  // that the window is up.
  return waitpid(child, &status, 0) == child && status == 0;
}
