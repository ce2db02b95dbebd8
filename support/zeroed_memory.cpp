#include "support/zeroed_memory.h"

#include <sys/mman.h>

#include <algorithm>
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
  mSamples = static_cast<double*>(pages);
}
ZeroedMemory::~ZeroedMemory() {
  if (mSamples) munmap(mSamples, mBytes);
}
#endif

void ZeroedMemory::Touch(size_t samples) {
  constexpr size_t kPage = 4096 / sizeof(double);
  volatile double* all = mSamples;
  for (size_t i = 0; i < std::min(samples, mBytes / sizeof(double)); i += kPage) all[i] = all[i];
}
