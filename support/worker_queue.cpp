#include "support/worker_queue.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <system_error>
#include <utility>

void NameThisThread(const char* name) {
  pthread_setname_np(pthread_self(), std::string(name).substr(0, 15).c_str());
}

void LowerThisThreadsPriority() {
  const sched_param none{};
  pthread_setschedparam(pthread_self(), SCHED_OTHER, &none);  // a real-time thread may have started this one
  setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 19);
}

WorkerQueue::WorkerQueue(const char* name, int threads, Priority priority) {
  for (int i = 0; i < std::max(threads, 1); ++i) {
    try {
      mThreads.emplace_back([this, priority, name = std::string(name)] {
        NameThisThread(name.c_str());
        if (priority == Priority::Lowest) LowerThisThreadsPriority();
        Work();
      });
    } catch (const std::system_error&) {
      break;
    }
  }
}

WorkerQueue::~WorkerQueue() {
  {
    const std::lock_guard lock(mMutex);
    mEnd = true;
  }
  mWake.notify_all();
  for (std::thread& thread : mThreads) thread.join();
}

void WorkerQueue::Post(std::function<void()> job) {
  if (mThreads.empty()) {
    job();
    return;
  }
  {
    const std::lock_guard lock(mMutex);
    mJobs.push_back(std::move(job));
  }
  mWake.notify_one();
}

void WorkerQueue::Discard() {
  std::deque<std::function<void()>> jobs;  // destroyed outside the lock
  {
    const std::lock_guard lock(mMutex);
    jobs.swap(mJobs);
  }
  mIdle.notify_all();
}

void WorkerQueue::Finish() {
  std::unique_lock lock(mMutex);
  mIdle.wait(lock, [this] { return mJobs.empty() && mRunning == 0; });
}

void WorkerQueue::Work() {
  std::unique_lock lock(mMutex);
  for (;;) {
    mWake.wait(lock, [this] { return mEnd || !mJobs.empty(); });
    if (mJobs.empty()) return;
    std::function<void()> job = std::move(mJobs.front());
    mJobs.pop_front();
    ++mRunning;
    lock.unlock();
    job();
    job = nullptr;  // what it holds goes before Finish returns
    lock.lock();
    --mRunning;
    if (mJobs.empty() && mRunning == 0) mIdle.notify_all();
  }
}
