#pragma once

// Arithmetic on several floats at once, for kernels that exist once per instruction set. Such a kernel is a
// file NAME_kernel.inc, taken in by NAME_baseline.cpp and by NAME_avx2.cpp; the build gives the second one
// its instructions, the caller chooses with HasAvx2. Where it pays there is a NAME_avx512.cpp too.
//
// Everything here has internal linkage, and a kernel's own functions need it too. Kernels call no inline
// function and no template from elsewhere: of those the linker keeps one copy, and if that is the one with
// AVX2, the program crashes on older machines.

#if defined(__SSE2__)
#include <immintrin.h>
#endif

#define LANES_INLINE inline __attribute__((always_inline))

namespace {

#if defined(__AVX512F__)
constexpr int kLanes = 16;
#elif defined(__AVX2__)
constexpr int kLanes = 8;
#else
constexpr int kLanes = 4;
#endif

typedef float Floats __attribute__((vector_size(4 * kLanes)));
typedef int Ints __attribute__((vector_size(4 * kLanes)));  // as a mask: -1 yes, 0 no

LANES_INLINE Floats All(float x) {
  return x - Floats{};
}
LANES_INLINE Ints AllInts(int x) {
  return x - Ints{};
}
LANES_INLINE Floats Load(const float* from) {
  Floats result;
  __builtin_memcpy(&result, from, sizeof result);
  return result;
}
LANES_INLINE void Store(float* to, Floats x) {
  __builtin_memcpy(to, &x, sizeof x);
}
LANES_INLINE Ints Bits(Floats x) {
  return (Ints)x;
}
LANES_INLINE Floats FromBits(Ints x) {
  return (Floats)x;
}
LANES_INLINE Floats ToFloats(Ints x) {
  return __builtin_convertvector(x, Floats);
}
LANES_INLINE Ints Truncate(Floats x) {
  return __builtin_convertvector(x, Ints);
}
LANES_INLINE Floats Select(Ints mask, Floats yes, Floats no) {
  return mask ? yes : no;
}
LANES_INLINE Floats Abs(Floats x) {
  return FromBits(Bits(x) & 0x7fffffff);
}

#if defined(__AVX512F__)
constexpr __mmask16 kAllLanes = 0xFFFF;  // the plain forms warn of their own variables in some compilers
LANES_INLINE Floats Min(Floats a, Floats b) {
  return _mm512_maskz_min_ps(kAllLanes, a, b);
}
LANES_INLINE Floats Max(Floats a, Floats b) {
  return _mm512_maskz_max_ps(kAllLanes, a, b);
}
LANES_INLINE Floats Sqrt(Floats x) {
  return _mm512_maskz_sqrt_ps(kAllLanes, x);
}
LANES_INLINE Floats Floor(Floats x) {
  return _mm512_maskz_roundscale_ps(kAllLanes, x, _MM_FROUND_TO_NEG_INF | _MM_FROUND_NO_EXC);
}
LANES_INLINE bool Any(Ints mask) {
  return _mm512_movepi32_mask((__m512i)mask) != 0;
}
#elif defined(__AVX2__)
LANES_INLINE Floats Min(Floats a, Floats b) {
  return _mm256_min_ps(a, b);
}
LANES_INLINE Floats Max(Floats a, Floats b) {
  return _mm256_max_ps(a, b);
}
LANES_INLINE Floats Sqrt(Floats x) {
  return _mm256_sqrt_ps(x);
}
LANES_INLINE Floats Floor(Floats x) {
  return _mm256_floor_ps(x);
}
LANES_INLINE bool Any(Ints mask) {
  return _mm256_movemask_ps((__m256)mask) != 0;
}
#elif defined(__SSE2__)
LANES_INLINE Floats Min(Floats a, Floats b) {
  return _mm_min_ps(a, b);
}
LANES_INLINE Floats Max(Floats a, Floats b) {
  return _mm_max_ps(a, b);
}
LANES_INLINE Floats Sqrt(Floats x) {
  return _mm_sqrt_ps(x);
}
LANES_INLINE bool Any(Ints mask) {
  return _mm_movemask_ps((__m128)mask) != 0;
}
#else
LANES_INLINE Floats Min(Floats a, Floats b) {
  return a < b ? a : b;
}
LANES_INLINE Floats Max(Floats a, Floats b) {
  return a > b ? a : b;
}
LANES_INLINE Floats Sqrt(Floats x) {
  for (int i = 0; i < kLanes; ++i) x[i] = __builtin_sqrtf(x[i]);
  return x;
}
LANES_INLINE bool Any(Ints mask) {
  return (mask[0] | mask[1] | mask[2] | mask[3]) != 0;
}
#endif

#if !defined(__AVX2__)
LANES_INLINE Floats Floor(Floats x) {  // of what fits into an Ints
  const Ints whole = Truncate(x);
  return ToFloats(whole + (ToFloats(whole) > x));
}
#endif

// Rows become columns.
LANES_INLINE void Transpose(Floats* t) {
#if defined(__AVX512F__)
  Floats other[16];
  const auto interleave = [](const Floats* from, Floats* to) {
    for (int i = 0; i < 8; ++i) {
      to[2 * i] = __builtin_shufflevector(from[i], from[i + 8], 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6,
                                          22, 7, 23);
      to[2 * i + 1] = __builtin_shufflevector(from[i], from[i + 8], 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13,
                                              29, 14, 30, 15, 31);
    }
  };
  for (int i = 0; i < 2; ++i) {
    interleave(t, other);
    interleave(other, t);
  }
#elif defined(__AVX2__)
  Floats a[8], b[8];
  for (int i = 0; i < 8; i += 2) {
    a[i] = _mm256_unpacklo_ps(t[i], t[i + 1]);
    a[i + 1] = _mm256_unpackhi_ps(t[i], t[i + 1]);
  }
  for (int i = 0; i < 8; i += 4) {
    b[i] = _mm256_shuffle_ps(a[i], a[i + 2], 0x44);
    b[i + 1] = _mm256_shuffle_ps(a[i], a[i + 2], 0xEE);
    b[i + 2] = _mm256_shuffle_ps(a[i + 1], a[i + 3], 0x44);
    b[i + 3] = _mm256_shuffle_ps(a[i + 1], a[i + 3], 0xEE);
  }
  for (int i = 0; i < 4; ++i) {
    t[i] = _mm256_permute2f128_ps(b[i], b[i + 4], 0x20);
    t[i + 4] = _mm256_permute2f128_ps(b[i], b[i + 4], 0x31);
  }
#else
  const Floats a = __builtin_shufflevector(t[0], t[1], 0, 4, 1, 5);
  const Floats b = __builtin_shufflevector(t[0], t[1], 2, 6, 3, 7);
  const Floats c = __builtin_shufflevector(t[2], t[3], 0, 4, 1, 5);
  const Floats d = __builtin_shufflevector(t[2], t[3], 2, 6, 3, 7);
  t[0] = __builtin_shufflevector(a, c, 0, 1, 4, 5);
  t[1] = __builtin_shufflevector(a, c, 2, 3, 6, 7);
  t[2] = __builtin_shufflevector(b, d, 0, 1, 4, 5);
  t[3] = __builtin_shufflevector(b, d, 2, 3, 6, 7);
#endif
}

// 2^x, exact at whole x and within 1e-7 of its value between them; x from -126 to 127.
LANES_INLINE Floats Pow2(Floats x) {
  x = Min(Max(x, All(-126)), All(127));
  const Floats whole = Floor(x), f = x - whole;
  Floats y = 0.0018793187f * f + 0.0108703137f;
  y = y * f + 0.0666889897f;
  y = y * f + 0.3068482612f;
  y = (y * (f - 1) + 1) * f + 1;
  return FromBits(Bits(y) + (Truncate(whole) << 23));
}

// sin(pi x), -0.5 <= x <= 0.5, and tan(pi x), 0 <= x < 0.5; within 1e-6 of their values.
LANES_INLINE Floats SineOfHalfTurns(Floats x) {
  const Floats u = x * x;
  Floats y = 0.0775603869f * u - 0.5982421264f;
  y = y * u + 2.5500697263f;
  y = y * u - 5.1677096848f;
  return (y * u + 3.1415926369f) * x;
}
// sin(2 pi x), -0.5 <= x <= 0.5.
LANES_INLINE Floats SineOfTurns(Floats x) {
  const Floats u = x * x;
  Floats y = 3.0583243403f * u - 9.5307987944f;
  y = y * u + 16.7609744527f;
  y = y * u - 16.2086702749f;
  return (y * u + 6.2831825954f) * x * (1 - 4 * u);
}
LANES_INLINE Floats TangentOfHalfTurns(Floats x) {
  return SineOfHalfTurns(x) / SineOfHalfTurns(0.5f - x);
}

// Several groups of lanes that run side by side, so that the processor has something to do while one group
// waits for its last result.
// Copies go through registers: as a block of memory the next reader would have to wait for it.
template <int M>
struct Pack {
  Pack<M / 2> low, high;

  Pack() = default;
  LANES_INLINE Pack(const Pack<M / 2>& l, const Pack<M / 2>& h) : low(l), high(h) {}
  LANES_INLINE Pack(const Pack& from) : low(from.low), high(from.high) {}
  LANES_INLINE Pack& operator=(const Pack& from) {
    low = from.low;
    high = from.high;
    return *this;
  }
};
template <>
struct Pack<1> {
  Floats x;

  Pack() = default;
  LANES_INLINE Pack(Floats from) : x(from) {}
  LANES_INLINE Pack(const Pack& from) : x(from.x) {}
  LANES_INLINE Pack& operator=(const Pack& from) {
    x = from.x;
    return *this;
  }
};

template <class F>
LANES_INLINE Pack<1> Map(F f, const Pack<1>& a) {
  return {f(a.x)};
}
template <class F>
LANES_INLINE Pack<1> Map(F f, const Pack<1>& a, const Pack<1>& b) {
  return {f(a.x, b.x)};
}
template <class F>
LANES_INLINE Pack<1> Map(F f, const Pack<1>& a, const Pack<1>& b, const Pack<1>& c) {
  return {f(a.x, b.x, c.x)};
}
template <class F, int M, class... Others>
LANES_INLINE Pack<M> Map(F f, const Pack<M>& a, const Others&... others) {
  return {Map(f, a.low, others.low...), Map(f, a.high, others.high...)};
}

#define VELMORA_PACK_OPERATOR(OP)                                                        \
  template <int M>                                                                       \
  LANES_INLINE Pack<M> operator OP(const Pack<M>& a, const Pack<M>& b) {                 \
    return Map(                                                                          \
        [](Floats x, Floats y) __attribute__((always_inline)) { return x OP y; }, a, b); \
  }                                                                                      \
  template <int M>                                                                       \
  LANES_INLINE Pack<M> operator OP(const Pack<M>& a, float b) {                          \
    return Map(                                                                          \
        [b](Floats x) __attribute__((always_inline)) { return x OP b; }, a);             \
  }                                                                                      \
  template <int M>                                                                       \
  LANES_INLINE Pack<M> operator OP(float a, const Pack<M>& b) {                          \
    return Map(                                                                          \
        [a](Floats x) __attribute__((always_inline)) { return a OP x; }, b);             \
  }
VELMORA_PACK_OPERATOR(+)
VELMORA_PACK_OPERATOR(-)
VELMORA_PACK_OPERATOR(*)
VELMORA_PACK_OPERATOR(/)
#undef VELMORA_PACK_OPERATOR

}  // namespace
