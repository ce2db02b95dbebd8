#pragma once

// Whether this machine has the AVX2 instructions (and its system saves their registers).
inline bool HasAvx2() {
#if defined(__x86_64__) || defined(__i386__)
  return __builtin_cpu_supports("avx2");
#else
  return false;
#endif
}
