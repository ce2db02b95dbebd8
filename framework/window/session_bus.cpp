/*
 * An address already given wins; failing that, a file named bus in the runtime folder counts, and
 * only without both is the variable set.
 */
#include "framework/window/session_bus.h"

#include <unistd.h>

#include <cstdlib>
#include <string>

void DoWithoutMissingSessionBus() {
  const char* const address = std::getenv("DBUS_SESSION_BUS_ADDRESS");
  const char* const folder = std::getenv("XDG_RUNTIME_DIR");
  const bool isGiven = address && *address;
  const bool isInItsPlace = folder && access((std::string(folder) + "/bus").c_str(), F_OK) == 0;
  if (!isGiven && !isInItsPlace) setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}
