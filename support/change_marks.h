#pragma once

#include <array>
#include <atomic>
#include <bit>
#include <cstdint>

// Which of N things have changed, from any threads to one reader at a time. Their values lie elsewhere: store
// first, then mark. However often a thing changes, it waits once, so nothing can run over.
template <int N>
class ChangeMarks {
 public:
  void Mark(int i) {
    mWords[i / 64].fetch_or(uint64_t{1} << (i % 64), std::memory_order_release);
    mAny.store(true, std::memory_order_release);
  }
  // All at once: the reader never sees a part of them.
  void MarkAll() {
    mAll.store(true, std::memory_order_release);
    mAny.store(true, std::memory_order_release);
  }
  bool Any() const { return mAny.load(std::memory_order_relaxed); }

  // Takes the marks off and calls take(i) for each, in ascending order.
  template <class F>
  void Take(F&& take) {
    if (!Any() || !mAny.exchange(false, std::memory_order_acquire)) return;
    const bool all = mAll.exchange(false, std::memory_order_acquire);
    for (int w = 0; w < kWords; ++w) {
      uint64_t marked = mWords[w].load(std::memory_order_relaxed);
      if (marked) marked = mWords[w].exchange(0, std::memory_order_acquire);
      if (all) marked = w < kWords - 1 || N % 64 == 0 ? ~uint64_t{0} : (uint64_t{1} << (N % 64)) - 1;
      for (; marked; marked &= marked - 1) take(w * 64 + std::countr_zero(marked));
    }
  }

 private:
  static constexpr int kWords = (N + 63) / 64;
  std::array<std::atomic<uint64_t>, kWords> mWords{};
  std::atomic<bool> mAll{false}, mAny{false};
};
