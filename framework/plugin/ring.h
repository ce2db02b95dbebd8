#pragma once

#include <array>
#include <atomic>
#include <cstddef>

namespace iplug {

// A queue of fixed size between one writing and one reading thread. Neither side waits or allocates.
template <class T, size_t N>
class Ring {
  static_assert((N & (N - 1)) == 0, "the size is a power of two");

 public:
  bool Push(const T& value) {
    const size_t write = mWrite.load(std::memory_order_relaxed);
    if (write - mRead.load(std::memory_order_acquire) >= N) return false;
    mItems[write & (N - 1)] = value;
    mWrite.store(write + 1, std::memory_order_release);
    return true;
  }
  bool Pop(T& value) {
    const size_t read = mRead.load(std::memory_order_relaxed);
    if (read == mWrite.load(std::memory_order_acquire)) return false;
    value = mItems[read & (N - 1)];
    mRead.store(read + 1, std::memory_order_release);
    return true;
  }
  // [either side] How many wait; the other side may change it at any moment.
  size_t Size() const {
    return mWrite.load(std::memory_order_acquire) - mRead.load(std::memory_order_acquire);
  }
  static constexpr size_t Capacity() { return N; }

 private:
  std::array<T, N> mItems{};
  alignas(64) std::atomic<size_t> mWrite{0};
  alignas(64) std::atomic<size_t> mRead{0};
};

}  // namespace iplug
