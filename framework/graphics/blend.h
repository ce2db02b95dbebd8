/*
 * Lays 32-bit pixels over others, with alpha in the top byte and the other parts already
 * multiplied by it. The three Blend functions work alike: with SSE2 they widen four pixels to 16
 * bits a part, blend them and pack them again, and a plain loop does the rest, or the whole row
 * without SSE2. Both ways round alike. Four serves arithmetic in floats, which StoreBytes turns
 * into bytes.
 */
#pragma once

#include <cstdint>

#ifdef __SSE2__
#include <emmintrin.h>

#include <cstring>
#endif

// Arithmetic on pixels, four at once where the processor can.
namespace iplug::igraphics::raster {

// Four numbers, one for each of four neighbouring pixels. They add and multiply like one.
typedef float Four __attribute__((vector_size(16)));

#ifdef __SSE2__
inline Four Max(Four a, Four b) {
  return _mm_max_ps(a, b);
}
inline Four Min(Four a, Four b) {
  return _mm_min_ps(a, b);
}
inline Four Sqrt(Four x) {
  return _mm_sqrt_ps(x);
}
#else
// Compares number by number; as with _mm_max_ps, b comes out when either isn't a number.
inline Four Max(Four a, Four b) {
  return a > b ? a : b;
}
inline Four Min(Four a, Four b) {
  return a < b ? a : b;
}
inline Four Sqrt(Four x) {
  return Four{__builtin_sqrtf(x[0]), __builtin_sqrtf(x[1]), __builtin_sqrtf(x[2]), __builtin_sqrtf(x[3])};
}
#endif
inline Four Max(Four a, float b) {
  return Max(a, Four{b, b, b, b});
}
inline Four Min(Four a, float b) {
  return Min(a, Four{b, b, b, b});
}
// Max goes first, so what isn't a number becomes 0.
inline Four Clamp01(Four x) {
  return Min(Max(x, 0), 1);
}
inline Four Abs(Four x) {
  return Max(x, -x);
}
// 0 to 1 as 0 to 255
inline void StoreBytes(uint8_t* to, Four x) {
  // The added half turns the cut to whole numbers into rounding: 0.5 gives 128. x must lie from 0
  // to 1, as the loop's cast doesn't limit it.
  x = x * 255 + 0.5f;
#ifdef __SSE2__
  const __m128i words = _mm_packs_epi32(_mm_cvttps_epi32(x), _mm_setzero_si128());
  const int32_t four = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
  std::memcpy(to, &four, 4);
#else
  for (int i = 0; i < 4; ++i) to[i] = static_cast<uint8_t>(x[i]);
#endif
}

// All four parts times a / 255, rounded.
inline uint32_t Scaled(uint32_t pixel, uint32_t a) {
  // Two parts at a time, each with 16 bits to itself. With t = part * a + 128, (t + t / 256) / 256
  // is the rounded division by 255: part 200 and a = 128 give 25728, then 25828, and so 100.
  uint32_t rb = (pixel & 0xff00ff) * a + 0x800080;
  uint32_t ag = (pixel >> 8 & 0xff00ff) * a + 0x800080;
  rb = (rb + (rb >> 8 & 0xff00ff)) >> 8 & 0xff00ff;
  // Alpha and green were shifted down before the product, so their results already lie in place.
  ag = (ag + (ag >> 8 & 0xff00ff)) & 0xff00ff00;
  return rb | ag;
}

// No part of pixel may exceed its alpha; then each sum stays within 255 and carries nothing into
// the next part.
inline uint32_t Over(uint32_t below, uint32_t pixel) {
  return pixel + Scaled(below, 255 - (pixel >> 24));
}

#ifdef __SSE2__
namespace sse {

// Two pixels with 16 bits for each part.
inline __m128i Times(__m128i x, __m128i a) {
  // 255 * 255 + 128 = 65153 still fits 16 bits, so the low half of the product is enough.
  const __m128i t = _mm_add_epi16(_mm_mullo_epi16(x, a), _mm_set1_epi16(128));
  return _mm_srli_epi16(_mm_add_epi16(t, _mm_srli_epi16(t, 8)), 8);
}

inline __m128i Over(__m128i below, __m128i above) {
  // Copies the alpha of each pixel, the last of its four parts, over all four.
  const __m128i alpha = _mm_shufflehi_epi16(_mm_shufflelo_epi16(above, 0xff), 0xff);
  return _mm_add_epi16(above, Times(below, _mm_sub_epi16(_mm_set1_epi16(255), alpha)));
}

inline __m128i Load(const uint32_t* p) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
}
inline void Store(uint32_t* p, __m128i low, __m128i high) {
  _mm_storeu_si128(reinterpret_cast<__m128i*>(p), _mm_packus_epi16(low, high));
}

}  // namespace sse
#endif

// One colour, on each pixel as strong as its alpha says.
inline void BlendColor(uint32_t* row, const uint8_t* alpha, int count, uint32_t pixel) {
  int i = 0;
#ifdef __SSE2__
  const __m128i zero = _mm_setzero_si128();
  const __m128i color = _mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int>(pixel)), zero);
  for (; i + 4 <= count; i += 4) {
    int32_t four;
    std::memcpy(&four, alpha + i, 4);
    if (four == 0) continue;
    __m128i a = _mm_cvtsi32_si128(four);
    // Repeats each alpha for the four parts of its pixel: 1 2 3 4 becomes 1 1 2 2 3 3 4 4, and
    // then 1 1 1 1 2 2 2 2 and so on.
    a = _mm_unpacklo_epi8(a, a);
    a = _mm_unpacklo_epi16(a, a);
    const __m128i below = sse::Load(row + i);
    sse::Store(row + i,
               sse::Over(_mm_unpacklo_epi8(below, zero), sse::Times(color, _mm_unpacklo_epi8(a, zero))),
               sse::Over(_mm_unpackhi_epi8(below, zero), sse::Times(color, _mm_unpackhi_epi8(a, zero))));
  }
#endif
  for (; i < count; ++i) row[i] = Over(row[i], Scaled(pixel, alpha[i]));
}

// Pixels over pixels, all weakened alike. Many are solid or empty.
inline void BlendPixels(uint32_t* row, const uint32_t* above, int count, uint32_t alpha) {
  int i = 0;
#ifdef __SSE2__
  const __m128i zero = _mm_setzero_si128(), a = _mm_set1_epi16(static_cast<short>(alpha));
  const __m128i solid = _mm_set1_epi32(static_cast<int>(0xff000000));
  for (; i + 4 <= count; i += 4) {
    const __m128i from = sse::Load(above + i);
    if (_mm_movemask_epi8(_mm_cmpeq_epi8(from, zero)) == 0xffff) continue;
    // Four solid pixels at full strength hide what is below, so they are copied without reading
    // it.
    if (alpha == 255 && _mm_movemask_epi8(_mm_cmpeq_epi32(_mm_and_si128(from, solid), solid)) == 0xffff) {
      _mm_storeu_si128(reinterpret_cast<__m128i*>(row + i), from);
      continue;
    }
    const __m128i below = sse::Load(row + i);
    sse::Store(row + i,
               sse::Over(_mm_unpacklo_epi8(below, zero), sse::Times(_mm_unpacklo_epi8(from, zero), a)),
               sse::Over(_mm_unpackhi_epi8(below, zero), sse::Times(_mm_unpackhi_epi8(from, zero), a)));
  }
#endif
  for (; i < count; ++i) row[i] = Over(row[i], Scaled(above[i], alpha));
}

// One see-through pixel over many.
inline void BlendPixel(uint32_t* row, int count, uint32_t pixel) {
  int i = 0;
#ifdef __SSE2__
  const __m128i zero = _mm_setzero_si128();
  // Widened once for the whole row, as its strength is the same on each pixel.
  const __m128i color = _mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int>(pixel)), zero);
  for (; i + 4 <= count; i += 4) {
    const __m128i below = sse::Load(row + i);
    sse::Store(row + i, sse::Over(_mm_unpacklo_epi8(below, zero), color),
               sse::Over(_mm_unpackhi_epi8(below, zero), color));
  }
#endif
  for (; i < count; ++i) row[i] = Over(row[i], pixel);
}

}  // namespace iplug::igraphics::raster
