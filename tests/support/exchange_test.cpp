/*
 * Exercises what passes data between threads: a queue of audio frames, a ring for spectral
 * displays and a queue of jobs. Samples are numbered in order, so a lost, repeated or torn frame
 * shows in its value. Some tests use one thread to pin down exact results; others let a real
 * writer or worker run alongside.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <numeric>
#include <thread>

#include "support/audio_fifo.h"
#include "support/spectral_ring.h"
#include "support/worker_queue.h"

namespace {

// Floats hold whole numbers exactly up to 2^24; the largest used here is below 1280000.
std::vector<float> Count(int first, int count) {
  std::vector<float> values(count);
  std::iota(values.begin(), values.end(), static_cast<float>(first));
  return values;
}

}  // namespace

TEST(AudioFIFO, KeepsTheNewestFramesAndTheirTags) {
  AudioFIFO fifo;
  std::vector<float> samples, tags;
  const std::vector<float> input = Count(0, 100);
  // Before Init there is no room: pushing fails and popping gives nothing.
  EXPECT_FALSE(fifo.TryPush(input.data(), input.data(), 100));
  EXPECT_EQ(fifo.PopAvailableInterleaved(samples, 10), 0u);
  fifo.Init(64);
  // 100 frames into room for 64: the oldest 36 are dropped, so frames 36 to 99 remain. The first
  // 10 popped are 36 to 45, and 54 are left.
  EXPECT_TRUE(fifo.TryPush(input.data(), input.data(), 100));
  EXPECT_EQ(fifo.PopAvailableInterleaved(samples, 10), 10u);
  EXPECT_EQ(samples[0], 36);
  EXPECT_EQ(samples[19], 45);
  EXPECT_EQ(fifo.PopAvailableInterleaved(samples, 1000), 54u);
  EXPECT_EQ(samples.back(), 99);
  EXPECT_EQ(fifo.PopAvailableInterleaved(samples, 1000), 0u);

  struct Case {
    float start, end;
    bool ramp;
    std::vector<float> tags;
  };
  // A ramp includes both ends: 0.2 to 0.4 over 5 frames goes in steps of 0.05. Without a ramp all
  // frames get the end value, and with an end of -1 they get the start value.
  for (const Case& c : {Case{0.2f, 0.4f, true, {0.2f, 0.25f, 0.3f, 0.35f, 0.4f}},
                        Case{0.2f, 0.4f, false, std::vector<float>(5, 0.4f)},
                        Case{0.3f, -1, true, std::vector<float>(5, 0.3f)}}) {
    fifo.TryPush(input.data(), static_cast<const float*>(nullptr), 5, c.start, c.end, c.ramp);
    ASSERT_EQ(fifo.PopAvailableInterleaved(samples, 9, &tags), 5u);
    EXPECT_EQ(samples[9], 4) << "a single left channel is heard on both sides";
    for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(tags[i], c.tags[i]);
  }
  fifo.TryPush(input.data(), input.data(), 5);
  fifo.Clear();
  EXPECT_EQ(fifo.PopAvailableInterleaved(samples, 9), 0u);
}

// Frames arrive whole and in order, whatever the two threads do; Init in between does no harm.
TEST(AudioFIFO, AReaderInAHurryNeverSeesHalfOfAFrame) {
  AudioFIFO fifo;
  fifo.Init(300);
  std::atomic<bool> done{false};
  std::thread writer([&] {
    for (int i = 0; i < 20000; ++i) {
      std::vector<float> left = Count(i * 64, 64), right = left;
      // The right side is the left one negated, so halves of two different frames can't pass for
      // one.
      for (float& x : right) x = -x;
      fifo.TryPush(left.data(), right.data(), 64);
    }
    done = true;
  });
  std::vector<float> samples;
  float last = -1;
  for (int round = 0; !done; ++round) {
    const uint64_t frames = fifo.PopAvailableInterleaved(samples, 250);
    ASSERT_EQ(samples.size(), 2 * frames);
    for (uint64_t i = 0; i < frames; ++i) {
      ASSERT_EQ(samples[2 * i], -samples[2 * i + 1]);
      // Between two pops frames may be missing, as the writer overtakes a slow reader, but numbers
      // never go back. Within one pop they must follow without a gap.
      ASSERT_GT(samples[2 * i], last);
      ASSERT_TRUE(i == 0 || samples[2 * i] == samples[2 * i - 2] + 1);
      last = samples[2 * i];
    }
    if (round % 1000 == 999) fifo.Init(300);
  }
  writer.join();
}

TEST(SpectralAudioRingBuffer, ShowsWhatWasWrittenSinceItWasEnabled) {
  SpectralAudioRingBuffer ring;
  std::vector<double> left(40000), right(40000);
  // The mean of i and -2i is -i / 2, which is what CopyMono has to give.
  for (int i = 0; i < 40000; ++i) left[i] = i, right[i] = -2.0 * i;
  double* channels[] = {left.data(), right.data()};
  ring.Write(channels, 2, 100);
  EXPECT_EQ(ring.WritePosition(), 0) << "costs nothing while nobody looks";

  ring.Enable();
  ring.Write(channels, 2, 40000);
  ASSERT_EQ(ring.WritePosition(), 40000);
  std::vector<float> mono(40000);
  ring.CopyMono(40000, mono.data(), 40000);
  // The ring holds 32768 frames, so of 40000 the oldest left is 7232, with the value -3616; the
  // one before it reads as 0.
  EXPECT_EQ(mono[40000 - 32768 - 1], 0) << "too old";
  EXPECT_EQ(mono[40000 - 32768], -(40000 - 32768) / 2.0f);
  EXPECT_EQ(mono[39999], -39999 / 2.0f);
  // The end isn't included: frame 39100 is the last, and its right side is the louder one.
  EXPECT_EQ(ring.Peak(39000, 39101), 2 * 39100);

  left[1] = NAN;
  left[2] = INFINITY;
  ring.Write(channels, 1, 3);
  // NAN and infinity come out as 0, in the mono copy and in the peak.
  ring.CopyMono(40003, mono.data(), 3);
  EXPECT_EQ(mono[1], 0);
  EXPECT_EQ(ring.Peak(40001, 40003), 0);

  ring.Disable();
  EXPECT_EQ(ring.Peak(0, 50000), 0);
  ring.Enable();
  EXPECT_EQ(ring.Peak(0, 50000), 0) << "the past is gone";
  ring.Write(nullptr, 0, 5);
  // The position runs on from 40003 through Disable and Enable, and a write without channels still
  // counts its 5 frames.
  EXPECT_EQ(ring.WritePosition(), 40008);
}

TEST(WorkerQueue, DoesEverythingInOrderBeforeItEnds) {
  std::vector<int> order;
  {
    WorkerQueue queue("test", 1, WorkerQueue::Priority::Lowest);
    for (int i = 0; i < 100; ++i) queue.Post([&order, i] { order.push_back(i); });
    // Only the worker changes the list, so reading it here is sound only after Finish has waited
    // for the jobs.
    queue.Finish();
    EXPECT_EQ(order.size(), 100u);
    // Posted after Finish: the destructor has to run this job before it returns.
    queue.Post([&order] { order.push_back(100); });
  }
  ASSERT_EQ(order.size(), 101u);
  EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
}

TEST(WorkerQueue, DiscardForgetsOnlyWhatHasntBegun) {
  std::atomic<bool> begun{false}, go{false};
  std::atomic<int> count{0};
  WorkerQueue queue("test");
  // Keeps the worker busy until go is set, so the second job is surely still waiting when Discard
  // comes. It would make the count 101.
  queue.Post([&] {
    begun = true;
    while (!go) std::this_thread::yield();
    ++count;
  });
  queue.Post([&] { count += 100; });
  while (!begun) std::this_thread::yield();
  queue.Discard();
  go = true;
  queue.Finish();
  EXPECT_EQ(count, 1);
}
