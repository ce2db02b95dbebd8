#pragma once

#include <cstddef>
#include <span>
#include <utility>
#include <vector>

// Keeps memory from being moved to the disk while nothing is played: else the first note after an hour's
// silence would come late. A few pages now and then cost next to nothing, and all have their turn within half
// a minute.
class PageWarmer {
 public:
  explicit PageWarmer(std::vector<std::span<const std::byte>> memory) : mMemory(std::move(memory)) {
    size_t bytes = 0;
    for (const auto& part : mMemory) bytes += part.size();
    Touch(static_cast<int>(bytes / kPage + mMemory.size()));
  }

  // With each buffer.
  void Pass(int frames) {
    mFrames += frames;
    if (mFrames < kInterval) return;  // reading them one by one would take longer
    mFrames = 0;
    Touch(kPages);
  }

 private:
  static constexpr size_t kPage = 4096;
  static constexpr int kInterval = 2048, kPages = 16;

  void Touch(int pages) {
    for (; pages > 0 && !mMemory.empty(); --pages) {
      const auto part = mMemory[mPart];
      if (mOffset < part.size()) {
        static_cast<void>(*const_cast<const volatile std::byte*>(&part[mOffset]));
        mOffset += kPage;
      } else {
        mOffset = 0;
        mPart = (mPart + 1) % mMemory.size();
      }
    }
  }

  const std::vector<std::span<const std::byte>> mMemory;
  size_t mPart = 0, mOffset = 0;
  int mFrames = 0;
};
