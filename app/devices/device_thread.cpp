/*
 * Carries one piece of work at a time to a detached thread and its result back to the thread that
 * polls. Run() stores the work, Loop() does it without the lock and leaves a closure, and Poll()
 * takes that out and calls it. Both sides own the shared state together, so it outlives whichever
 * ends first.
 */
#include "app/devices/device_thread.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

struct DeviceThread::Shared {
  std::mutex mutex;
  std::condition_variable changed;
  std::function<Then()> work;
  Then then;
  bool busy = false;  // until `then` has run
  bool done = false, ends = false;

  void Loop() {
    std::unique_lock lock(mutex);
    while (true) {
      changed.wait(lock, [&] { return work || ends; });
      if (ends) return;
      std::function<Then()> next = std::exchange(work, nullptr);
      lock.unlock();
      Then result = next();
      // What the work has captured is destroyed here, before the lock is taken, or a slow
      // destructor would block IsBusy() and Poll().
      next = nullptr;
      lock.lock();
      then = std::move(result);
      done = true;
      changed.notify_all();
    }
  }
};

DeviceThread::DeviceThread(Mode mode) : mShared(std::make_shared<Shared>()), mMode(mode) {
  if (mode == Mode::kThread) std::thread([shared = mShared] { shared->Loop(); }).detach();
}

// Work that hasn't begun is dropped. Work under way runs to its end, but its closure is never
// called.
DeviceThread::~DeviceThread() {
  std::lock_guard lock(mShared->mutex);
  mShared->ends = true;
  mShared->changed.notify_all();
}

void DeviceThread::Run(std::function<Then()> work) {
  if (mMode == Mode::kAtOnce) {
    mShared->busy = true;
    const Then then = work();
    mShared->busy = false;
    if (then) then();
    return;
  }
  std::lock_guard lock(mShared->mutex);
  mShared->work = std::move(work);
  mShared->busy = true;
  mShared->changed.notify_all();
}

bool DeviceThread::IsBusy() const {
  std::lock_guard lock(mShared->mutex);
  return mShared->busy;
}

void DeviceThread::Poll() {
  Then then;
  {
    std::lock_guard lock(mShared->mutex);
    if (!mShared->done) return;
    then = std::exchange(mShared->then, nullptr);
    // Idle again before the closure is called, so that it can start the next work with Run().
    mShared->done = mShared->busy = false;
  }
  if (then) then();
}

bool DeviceThread::WaitUntilIdle(double seconds) {
  {
    std::unique_lock lock(mShared->mutex);
    const auto time = std::chrono::duration<double>(seconds);
    // Finished work stays busy until it is polled, so waiting for idleness alone would use up the
    // whole time.
    mShared->changed.wait_for(lock, time, [&] { return !mShared->busy || mShared->done; });
  }
  Poll();
  return !IsBusy();
}
