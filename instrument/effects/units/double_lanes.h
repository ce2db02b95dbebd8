#pragma once

// Four numbers that are worked on at once. Built for AVX2 they fill one register, otherwise two; each lane
// gives the same bits either way.
#pragma GCC diagnostic ignored "-Wpsabi"  // lanes stay within functions that are inlined

#define VELMORA_INLINE inline __attribute__((always_inline))

typedef double Lanes __attribute__((vector_size(32)));
typedef double LooseLanes __attribute__((vector_size(32), aligned(8), may_alias));

VELMORA_INLINE Lanes Load(const double* from) {
  return *reinterpret_cast<const LooseLanes*>(from);
}
VELMORA_INLINE void Store(double* to, const Lanes& value) {
  *reinterpret_cast<LooseLanes*>(to) = value;
}

// Two numbers: no more than any processor can do at once, so nothing has to be built twice.
typedef double Pair __attribute__((vector_size(16)));
typedef double LoosePair __attribute__((vector_size(16), aligned(8), may_alias));

VELMORA_INLINE Pair LoadPair(const double* from) {
  return *reinterpret_cast<const LoosePair*>(from);
}
VELMORA_INLINE void StorePair(double* to, const Pair& value) {
  *reinterpret_cast<LoosePair*>(to) = value;
}

VELMORA_INLINE Lanes All(double value) {
  return Lanes{value, value, value, value};
}
// Rows become columns.
VELMORA_INLINE void Transpose(Lanes& a, Lanes& b, Lanes& c, Lanes& d) {
  const Lanes ab0 = __builtin_shufflevector(a, b, 0, 4, 2, 6),
              ab1 = __builtin_shufflevector(a, b, 1, 5, 3, 7);
  const Lanes cd0 = __builtin_shufflevector(c, d, 0, 4, 2, 6),
              cd1 = __builtin_shufflevector(c, d, 1, 5, 3, 7);
  a = __builtin_shufflevector(ab0, cd0, 0, 1, 4, 5);
  b = __builtin_shufflevector(ab1, cd1, 0, 1, 4, 5);
  c = __builtin_shufflevector(ab0, cd0, 2, 3, 6, 7);
  d = __builtin_shufflevector(ab1, cd1, 2, 3, 6, 7);
}
