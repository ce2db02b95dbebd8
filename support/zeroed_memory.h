#pragma once

#include <cstddef>
#include <utility>

// Samples that are all zero and cost nothing until they are written: the system hands out each page of them
// on its first use. For long lines of which often only a part is needed.
class ZeroedMemory {
 public:
  ZeroedMemory() = default;
  explicit ZeroedMemory(size_t samples);
  ~ZeroedMemory();
  ZeroedMemory(ZeroedMemory&& other) noexcept { *this = std::move(other); }
  ZeroedMemory& operator=(ZeroedMemory&& other) noexcept {
    std::swap(mSamples, other.mSamples);
    std::swap(mBytes, other.mBytes);
    return *this;
  }

  double* Samples() const { return mSamples; }
  explicit operator bool() const { return mSamples; }

  // Has the system hand out these samples now, so that their first use costs no more than the next. They may
  // be in use meanwhile.
  void Touch(size_t first, size_t count) const;

 private:
  double* mSamples = nullptr;
  size_t mBytes = 0;
};
