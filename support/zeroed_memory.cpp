#include "support/zeroed_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

// The address sanitizer watches only what comes from the heap.
#if defined(__SANITIZE_ADDRESS__)
ZeroedMemory::ZeroedMemory(size_t samples)
    : mSamples(static_cast<double*>(std::calloc(samples, sizeof(double)))), mBytes(samples * sizeof(double)) {
  if (!mSamples) throw std::bad_alloc();
}
ZeroedMemory::~ZeroedMemory() {
  std::free(mSamples);
}
#else
// The heap would often give memory that was used before, and clear all of it.
ZeroedMemory::ZeroedMemory(size_t samples) : mBytes(samples * sizeof(double)) {
  if (samples == 0) return;
  void* pages = mmap(nullptr, mBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (pages == MAP_FAILED) throw std::bad_alloc();
  // Large pages would clear 2 MB on a first use, and the system joins and splits them while sound runs.
  madvise(pages, mBytes, MADV_NOHUGEPAGE);
  mSamples = static_cast<double*>(pages);
}
ZeroedMemory::~ZeroedMemory() {
  if (mSamples) munmap(mSamples, mBytes);
}
#endif

// The thread sanitizer would see a race with the sound, which writes to these samples meanwhile. Both writes
// stay, since this one changes no bit, in one step.
__attribute__((no_sanitize("thread"))) void ZeroedMemory::Touch(size_t first, size_t count) const {
  const size_t samples = mBytes / sizeof(double);
  first = std::min(first, samples);
  count = std::min(count, samples - first);
  if (count == 0) return;
  constexpr uintptr_t kPage = 4096;
  const uintptr_t start = reinterpret_cast<uintptr_t>(mSamples + first) & ~(kPage - 1);
  const uintptr_t end = reinterpret_cast<uintptr_t>(mSamples + first + count);
  madvise(reinterpret_cast<void*>(start), end - start, MADV_POPULATE_WRITE);  // all at once, since Linux 5.14
  // Older systems, and computers that only exist inside of others, have a page ready once it was written to.
  // This writes what it holds, in a way that loses no write beside it.
  for (uintptr_t page = std::max(start, reinterpret_cast<uintptr_t>(mSamples)); page < end;
       page = (page & ~(kPage - 1)) + kPage)
    __atomic_fetch_or(reinterpret_cast<unsigned char*>(page), 0, __ATOMIC_RELAXED);
}
