/*
 * Checks that WorkerQueue outlives a job that throws, and that a stop request reaches the job
 * posted with its token but not the next.
 */
#include "support/worker_queue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <new>

namespace {

TEST(WorkerQueue, GoesOnAfterAJobThatRanOutOfMemory) {
  WorkerQueue queue("test");
  std::atomic<bool> done{false};
  queue.Post([] { throw std::bad_alloc(); });
  queue.Post([&] { done = true; });
  queue.Finish();
  EXPECT_TRUE(done);
}

TEST(WorkerQueue, TellsAJobThatNobodyWaitsForItAnyMore) {
  WorkerQueue queue("test");
  std::stop_source stop;
  // next starts as true, so the test also fails if the second job doesn't run.
  std::atomic<bool> runs{false}, next{true};
  queue.Post(
      [&] {
        runs = true;
        while (!IsJobStopped()) std::this_thread::yield();
      },
      stop.get_token());
  queue.Post([&] { next = IsJobStopped(); });
  while (!runs) std::this_thread::yield();
  stop.request_stop();
  queue.Finish();
  EXPECT_FALSE(next);
}

}  // namespace
