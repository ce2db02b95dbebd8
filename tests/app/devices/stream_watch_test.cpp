#include "app/devices/stream_watch.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "support/steady_clock.h"

namespace {

// A server that has played ahead takes some large buffers at once, and then nothing for more than a second.
TEST(StreamWatch, WaitsForADeviceThatBeginsLate) {
  StreamWatch watch;
  watch.Start(48000, true);
  const double start = SteadySeconds();
  bool isLost = false;
  while (SteadySeconds() < start + 1.5) {
    isLost |= watch.IsLost(3 * 8192);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  EXPECT_FALSE(isLost);
  EXPECT_FALSE(watch.HasRun());
}

}  // namespace
