#pragma once

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdint>

namespace steady_clock_detail {
inline constexpr int64_t kReal = -1;
inline std::atomic<int64_t> gTestTime{kReal};
}  // namespace steady_clock_detail

// [any thread] Nanoseconds since some moment before the program started; never runs backwards. All
// timeouts, blinking and double clicks read this one, so that tests needn't wait.
inline int64_t SteadyNanoseconds() {
  const int64_t test = steady_clock_detail::gTestTime.load(std::memory_order_relaxed);
  if (test != steady_clock_detail::kReal) return test;
  return std::chrono::duration_cast<std::chrono::nanoseconds>(
             std::chrono::steady_clock::now().time_since_epoch())
      .count();
}
inline double SteadySeconds() {
  return static_cast<double>(SteadyNanoseconds()) * 1e-9;
}

// For tests: while it lives, time moves only by Advance. One at a time.
class TestClock {
 public:
  explicit TestClock(double seconds = 1000) { Set(seconds); }
  ~TestClock() { steady_clock_detail::gTestTime = steady_clock_detail::kReal; }
  TestClock(const TestClock&) = delete;
  TestClock& operator=(const TestClock&) = delete;

  void Advance(double seconds) { steady_clock_detail::gTestTime += std::llround(seconds * 1e9); }

 private:
  void Set(double seconds) { steady_clock_detail::gTestTime = std::llround(seconds * 1e9); }
};
