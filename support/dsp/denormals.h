#pragma once

#include <cstdint>
#if defined(__SSE__)
#include <xmmintrin.h>
#endif

// While it lives, this thread's numbers too small to hear count as zero: decaying filters and echoes would
// otherwise slow down a hundredfold. The thread's own setting comes back at the end.
class NoDenormals {
 public:
#if defined(__SSE__)
  NoDenormals() : mSaved(_mm_getcsr()) {
    _mm_setcsr(mSaved | 0x8040);
  }
  ~NoDenormals() {
    _mm_setcsr(mSaved);
  }

 private:
  uint32_t mSaved;
#elif defined(__aarch64__)
  NoDenormals() {
    asm volatile("mrs %0, fpcr" : "=r"(mSaved));
    asm volatile("msr fpcr, %0" : : "r"(mSaved | (uint64_t{1} << 24)));
  }
  ~NoDenormals() {
    asm volatile("msr fpcr, %0" : : "r"(mSaved));
  }

 private:
  uint64_t mSaved;
#else
  NoDenormals() {}

 private:
#endif
  NoDenormals(const NoDenormals&) = delete;
  NoDenormals& operator=(const NoDenormals&) = delete;
};
