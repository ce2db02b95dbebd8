#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>
#include <vector>

// For threads that are made elsewhere. Names show in debuggers and are cut at 15 bytes.
void NameThisThread(const char* name);
// [this thread] Runs only when the sound and the window leave time; threads that it starts do so too. The
// lowest priority leaves time to all other programs as well, however long they need. Where
// VELMORA_EQUAL_THREADS is set, as in tests, nothing is lowered.
enum class LowPriority { kLow, kLowest };
void LowerThisThreadsPriority(LowPriority priority = LowPriority::kLow);

// [in a job] Whether nobody wants its result any more. Long jobs ask now and then.
bool IsJobStopped();

// Jobs that run one after the other on a thread of their own, or on several side by side. Not for the audio
// thread: posting takes a lock.
class WorkerQueue {
 public:
  enum class Priority { Normal, Lowest };

  explicit WorkerQueue(const char* name, int threads = 1, Priority priority = Priority::Normal);
  // Does all that still waits. Call Discard before if it isn't needed any more.
  ~WorkerQueue();
  WorkerQueue(const WorkerQueue&) = delete;
  WorkerQueue& operator=(const WorkerQueue&) = delete;

  // If the system gave no thread, the job runs at once, before the call returns. `stop` tells it that nobody
  // wants its result any more: see IsJobStopped. What a job throws ends the job alone.
  void Post(std::function<void()> job, std::stop_token stop = {});
  // Forgets the jobs that haven't begun.
  void Discard();
  // Waits until nothing waits and nothing runs. Not from a job.
  void Finish();

 private:
  struct Job {
    std::function<void()> run;
    std::stop_token stop;
  };
  static void Run(const Job& job);
  void Work();

  std::mutex mMutex;
  std::condition_variable mWake;
  std::condition_variable mIdle;
  std::deque<Job> mJobs;
  int mRunning = 0;
  bool mEnd = false;
  std::vector<std::thread> mThreads;
};
