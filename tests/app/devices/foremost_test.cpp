#include "app/devices/foremost.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

enum Ending { kPlaysOn, kNotGranted, kStaysForemost };

struct HeavySound final : StreamCallback {
  void OnAudio(const float* const*, float* const*, int) override {
    for (const auto end = Clock::now() + length; Clock::now() < end;) {
    }
  }
  milliseconds length{0};
};

// Plays as a sound device would, with the limit that desktops set.
Ending PlayTooMuch() {
  const rlimit limit{200'000, 200'000};  // microseconds
  setrlimit(RLIMIT_RTTIME, &limit);
  const auto sound = std::make_shared<HeavySound>();
  const auto stream = Foremost(sound);
  const auto isForemost = [] { return (sched_getscheduler(0) & ~SCHED_RESET_ON_FORK) == SCHED_RR; };
  for (int i = 0; i < 300 && !isForemost(); ++i) {
    stream->OnAudio(nullptr, nullptr, 64);
    std::this_thread::sleep_for(milliseconds(10));
  }
  if (!isForemost()) return kNotGranted;
  std::this_thread::sleep_for(milliseconds(100));
  sound->length = milliseconds(600);
  stream->OnAudio(nullptr, nullptr, 64);
  return isForemost() ? kStaysForemost : kPlaysOn;
}

TEST(Foremost, ASoundThatIsTooHeavyDoesNotEndTheProgram) {
  const pid_t child = fork();
  if (child == 0) _exit(PlayTooMuch());
  int status = 0;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  ASSERT_TRUE(WIFEXITED(status)) << "ended by signal " << WTERMSIG(status);
  if (WEXITSTATUS(status) == kNotGranted) GTEST_SKIP() << "This user's threads can't come before others.";
  EXPECT_EQ(WEXITSTATUS(status), kPlaysOn);
}

}  // namespace
