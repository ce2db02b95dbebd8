/*
 * Calls DoWithoutMissingSessionBus in three environments, one after the other: with an address,
 * with a file named bus in the runtime folder, and with neither, where alone it sets an address.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "framework/window/session_bus.h"

TEST(SessionBus, OnlyAMissingOneIsDoneWithout) {
  namespace fs = std::filesystem;
  const fs::path folder = fs::path(testing::TempDir()) / "velmora-session-bus";
  fs::create_directories(folder);
  setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);

  setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/given", 1);
  DoWithoutMissingSessionBus();
  EXPECT_STREQ(std::getenv("DBUS_SESSION_BUS_ADDRESS"), "unix:path=/given");

  unsetenv("DBUS_SESSION_BUS_ADDRESS");
  // An empty ordinary file already counts as a bus.
  std::ofstream(folder / "bus") << "";
  DoWithoutMissingSessionBus();
  EXPECT_EQ(std::getenv("DBUS_SESSION_BUS_ADDRESS"), nullptr);

  fs::remove_all(folder);
  DoWithoutMissingSessionBus();
  EXPECT_STREQ(std::getenv("DBUS_SESSION_BUS_ADDRESS"), "disabled:");
}
