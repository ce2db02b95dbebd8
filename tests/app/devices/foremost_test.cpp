#include "app/devices/foremost.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <chrono>
#include <thread>

namespace {

using std::chrono::milliseconds;

enum Ending { kPlaysOn, kNotGranted, kStaysForemost };

bool IsForemost() {
  return (sched_getscheduler(0) & ~SCHED_RESET_ON_FORK) == SCHED_RR;
}

// Of computing, which is what the limit counts: others may have the core meanwhile.
double SecondsOfThisThread() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// Computes for so long, or until it has lost its priority.
struct HeavySound final : StreamCallback {
  void OnAudio(const float* const*, float* const*, int) override {
    const double end = SecondsOfThisThread() + seconds;
    while (!wasOrdinary && SecondsOfThisThread() < end) wasOrdinary = !IsForemost();
  }
  double seconds = 0;
  bool wasOrdinary = false;
};

// Plays as a sound device would, with the limit that desktops set.
Ending PlayTooMuch() {
  const rlimit limit{200'000, 200'000};  // microseconds
  setrlimit(RLIMIT_RTTIME, &limit);
  const auto sound = std::make_shared<HeavySound>();
  const auto stream = Foremost(sound);
  for (int i = 0; i < 300 && !IsForemost(); ++i) {
    stream->OnAudio(nullptr, nullptr, 64);
    std::this_thread::sleep_for(milliseconds(10));
  }
  if (!IsForemost()) return kNotGranted;
  std::this_thread::sleep_for(milliseconds(100));
  sound->seconds = 0.6;
  stream->OnAudio(nullptr, nullptr, 64);
  return sound->wasOrdinary ? kPlaysOn : kStaysForemost;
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
