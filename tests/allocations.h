/*
 * Note adds one to the number that this thread's gCount points to, and does nothing while that is
 * null. It is called by replacements for malloc and its relatives, which pass the work on to
 * glibc, or by hooks in a sanitizer's allocator. AllocationCounts can't be nested on a thread:
 * when the inner one ends, the outer one stops counting too.
 */
#pragma once

#include <sys/resource.h>

#include <atomic>
#include <cstddef>
#include <cstdlib>

// Counts what this thread allocates and frees while an AllocationCount lives: audio code must do neither. Nor
// may it be the first to touch memory, since the system then has to find some.
// Takes the place of malloc in the test program.

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define VELMORA_SANITIZER_COUNTS 1
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                         void (*)(const volatile void*));
#endif

namespace allocations {
inline thread_local int* gCount = nullptr;
inline void Note() {
  if (gCount) ++*gCount;
}
}  // namespace allocations

class AllocationCount {
 public:
  AllocationCount() {
#if defined(VELMORA_SANITIZER_COUNTS)
    // Static, so the hooks go in once for the whole program. Installed twice, they would count
    // each block twice.
    static const int installed =
        __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { allocations::Note(); },
                                                  [](const volatile void* block) {
                                                    if (block) allocations::Note();
                                                  });
    static_cast<void>(installed);
#endif
    allocations::gCount = &mCount;
  }
  ~AllocationCount() {
    allocations::gCount = nullptr;
  }
  AllocationCount(const AllocationCount&) = delete;
  AllocationCount& operator=(const AllocationCount&) = delete;

  int Count() const {
    // The compiler may assume that malloc leaves mCount alone and reuse an older value; volatile
    // makes it read the memory.
    return *const_cast<const volatile int*>(&mCount);
  }
  long PageFaults() const {
    return PageFaultsSoFar() - mFaultsBefore;
  }

 private:
  static long PageFaultsSoFar() {
    rusage usage{};
    // Of this thread alone, so other threads' first touches don't disturb a test.
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_minflt + usage.ru_majflt;
  }

  const long mFaultsBefore = PageFaultsSoFar();
  int mCount = 0;
};

#if !defined(VELMORA_SANITIZER_COUNTS)
#define VELMORA_WEAK __attribute__((weak))  // several files may bring it
extern "C" {
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* __libc_memalign(size_t, size_t);
void __libc_free(void*);

VELMORA_WEAK void* malloc(size_t size) noexcept {
  allocations::Note();
  return __libc_malloc(size);
}
VELMORA_WEAK void* calloc(size_t count, size_t size) noexcept {
  allocations::Note();
  return __libc_calloc(count, size);
}
// Counts once, even if the block moves.
VELMORA_WEAK void* realloc(void* block, size_t size) noexcept {
  allocations::Note();
  return __libc_realloc(block, size);
}
VELMORA_WEAK void* memalign(size_t alignment, size_t size) noexcept {
  allocations::Note();
  return __libc_memalign(alignment, size);
}
// Goes through memalign, which does the counting, so it must not call Note itself.
VELMORA_WEAK void* aligned_alloc(size_t alignment, size_t size) noexcept {
  return memalign(alignment, size);
}
VELMORA_WEAK int posix_memalign(void** block, size_t alignment, size_t size) noexcept {
  *block = memalign(alignment, size);
  return *block ? 0 : 12;  // ENOMEM
}
VELMORA_WEAK void free(void* block) noexcept {
  if (block) allocations::Note();
  __libc_free(block);
}
}
#endif
