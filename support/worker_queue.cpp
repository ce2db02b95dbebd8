/*
 * Runs posted jobs on a fixed set of threads that take them from one queue in the order of
 * posting. mMutex guards the queue, the count of running jobs and the end flag; mWake calls
 * workers, and mIdle tells Finish that nothing is queued or running. A stop token doesn't remove a
 * job: the job itself has to ask IsJobStopped.
 */
#include "support/worker_queue.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>
#include <system_error>
#include <utility>

void NameThisThread(const char* name) {
  // Linux refuses names of more than 15 characters, so longer ones are cut.
  pthread_setname_np(pthread_self(), std::string(name).substr(0, 15).c_str());
}

void LowerThisThreadsPriority(LowPriority priority) {
  const sched_param none{};
  pthread_setschedparam(pthread_self(), SCHED_OTHER, &none);  // a real-time thread may have started this one
  // Tests await everything, and whatever else keeps the cores busy would hold them up for minutes.
  static const bool areEqual = std::getenv("VELMORA_EQUAL_THREADS");
  if (areEqual) return;
  // Given a thread's id, Linux changes the nice value of that thread alone.
  setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 19);
  if (priority == LowPriority::kLowest) pthread_setschedparam(pthread_self(), SCHED_IDLE, &none);
}

namespace {
thread_local std::stop_token tStop;
}

bool IsJobStopped() {
  return tStop.stop_requested();
}

void WorkerQueue::Run(const Job& job) {
  tStop = job.stop;
  try {
    job.run();
  } catch (const std::exception& problem) {
    std::fprintf(stderr, "[Velmora] Error: a job ended early: %s\n", problem.what());
  }
  tStop = {};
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
      // The threads that did start do the work; if there are none, Post runs each job in its
      // caller.
      break;
    }
  }
}

WorkerQueue::~WorkerQueue() {
  {
    const std::lock_guard lock(mMutex);
    // Set under the lock, so that a worker can't miss it between its test and its sleep.
    mEnd = true;
  }
  mWake.notify_all();
  for (std::thread& thread : mThreads) thread.join();
}

void WorkerQueue::Post(std::function<void()> run, std::stop_token stop) {
  Job job{std::move(run), std::move(stop)};
  if (mThreads.empty()) return Run(job);
  {
    const std::lock_guard lock(mMutex);
    mJobs.push_back(std::move(job));
  }
  mWake.notify_one();
}

void WorkerQueue::Discard() {
  std::deque<Job> jobs;  // destroyed outside the lock
  {
    const std::lock_guard lock(mMutex);
    jobs.swap(mJobs);
  }
  mIdle.notify_all();
}

void WorkerQueue::Finish() {
  std::unique_lock lock(mMutex);
  // A job on a worker must not call this: it counts as running itself, so the wait would never
  // end.
  mIdle.wait(lock, [this] { return mJobs.empty() && mRunning == 0; });
}

void WorkerQueue::Work() {
  std::unique_lock lock(mMutex);
  for (;;) {
    mWake.wait(lock, [this] { return mEnd || !mJobs.empty(); });
    // Reached with an empty queue only at the end, so jobs still queued at destruction are run
    // first.
    if (mJobs.empty()) return;
    Job job = std::move(mJobs.front());
    mJobs.pop_front();
    ++mRunning;
    lock.unlock();
    Run(job);
    job = {};  // what it holds goes before Finish returns
    lock.lock();
    --mRunning;
    if (mJobs.empty() && mRunning == 0) mIdle.notify_all();
  }
}
