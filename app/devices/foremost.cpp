/*
 * Wraps a stream's callback and gives real-time priority to the thread that calls it. OnAudio()
 * only notes its thread's id and passes the buffers on; a second thread reads that id, asks for
 * the priority and looks again from time to time. If the request is refused, this second thread
 * ends and the sound goes on as before.
 */
#include "app/devices/foremost.h"

#include <sched.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "app/devices/realtime_kit.h"

namespace {

constexpr int kPriority = 10;
constexpr auto kFirstLook = std::chrono::milliseconds(10);
constexpr auto kNextLook = std::chrono::seconds(5);  // a sound that was too heavy gets its priority back

bool IsOrdinary(pid_t thread) {
  // Linux reports the reset flag along with the policy, so it is masked out before comparing.
  return (sched_getscheduler(thread) & ~SCHED_RESET_ON_FORK) == SCHED_OTHER;
}

bool Raise(pid_t thread) {
  sched_param raised{};
  raised.sched_priority = kPriority;
  // With the reset flag, threads started by the raised one begin as ordinary ones.
  return sched_setscheduler(thread, SCHED_RR | SCHED_RESET_ON_FORK, &raised) == 0 ||
         AskRealtimeKit(thread, kPriority);
}

class ForemostCallback final : public StreamCallback {
 public:
  explicit ForemostCallback(std::shared_ptr<StreamCallback> callback)
      : mCallback(std::move(callback)), mKeeper([this](const std::stop_token& ends) { Keep(ends); }) {}

  void OnAudio(const float* const* inputs, float* const* outputs, int frames) override {
    // Asked once per thread to spare a system call per buffer, but stored with each one, so a new
    // audio thread is noticed.
    static thread_local const pid_t tThread = gettid();
    mThread.store(tThread, std::memory_order_relaxed);
    mCallback->OnAudio(inputs, outputs, frames);
  }
  void OnLatency(double seconds) override { mCallback->OnLatency(seconds); }

 private:
  // On a thread of its own, since the system takes its time to answer.
  void Keep(const std::stop_token& ends) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any never;
    // Returns early when a stop is requested, so that closing a stream doesn't take up to five
    // seconds.
    const auto wait = [&](auto time) { never.wait_for(lock, ends, time, [] { return false; }); };
    while (!ends.stop_requested()) {
      const pid_t thread = mThread;
      if (thread == 0) {
        wait(kFirstLook);
        continue;
      }
      // Some servers raise their threads themselves.
      if (IsOrdinary(thread) && !Raise(thread)) return;
      SurviveTimeLimit();
      wait(kNextLook);
    }
  }

  const std::shared_ptr<StreamCallback> mCallback;
  std::atomic<pid_t> mThread{0};
  // Declared last: it starts once mThread is ready and is joined before the other members go.
  std::jthread mKeeper;
};

}  // namespace

std::shared_ptr<StreamCallback> Foremost(std::shared_ptr<StreamCallback> callback) {
  return std::make_shared<ForemostCallback>(std::move(callback));
}
