/*
 * Computes power-of-two Fourier transforms in place: values are first swapped into bit-reversed
 * order, then merged into blocks of 4, 8, 16 points and so on up to the whole size. The
 * constructors fill the swap list and the factor tables, which the transforms only read. A real
 * transform packs its signal into a complex one of half the length and separates the two spectra
 * afterwards; its inverse does these steps backwards.
 */
#include "support/dsp/fft.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

// Sizes below `least`, also zero and negative ones, become `least` before rounding up; 5 becomes
// 8.
int PowerOfTwo(int size, int least) {
  return static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::max(size, least))));
}

// Several neighbouring values at once.
template <class T>
struct Lanes {
  typedef T Vector __attribute__((vector_size(16)));
  static constexpr int kCount = 16 / sizeof(T);
  static Vector Load(const T* from) {
    Vector v;
    // Copying bytes puts no demand on the alignment of the caller's arrays.
    std::memcpy(&v, from, sizeof(v));
    return v;
  }
  static void Store(T* to, Vector v) { std::memcpy(to, &v, sizeof(v)); }
};

}  // namespace

template <class T>
Fft<T>::Fft(int size) : mSize(PowerOfTwo(size, 1)) {
  const int bits = std::countr_zero(static_cast<unsigned>(mSize));
  for (uint32_t i = 0; i < static_cast<uint32_t>(mSize); ++i) {
    uint32_t reversed = 0;
    for (int bit = 0; bit < bits; ++bit) reversed |= ((i >> bit) & 1) << (bits - 1 - bit);
    // Each pair is noted once, from its smaller index; noting it twice would swap the values back.
    // For 8 points, 1 (001) pairs with 4 (100), while 2 (010) stays where it is.
    if (i < reversed) mSwaps.emplace_back(i, reversed);
  }
  // The tables of all stages follow one another: 16 points need 4 factors and then 8. Forward
  // walks through them in the same order.
  for (int half = 4; half < mSize; half *= 2) {
    for (int j = 0; j < half; ++j) {
      const double angle = -std::numbers::pi * j / half;
      mCos.push_back(static_cast<T>(std::cos(angle)));
      mSin.push_back(static_cast<T>(std::sin(angle)));
    }
  }
}

// Blocks of 2 and 4 points: their factors are 1 and -i, so nothing is multiplied.
template <class T>
void Fft<T>::FirstStages(T* re, T* im) const {
  // The loop below needs four points, so two are handled here. A single point is its own
  // transform.
  if (mSize == 2) {
    const T r = re[1], i = im[1];
    re[1] = re[0] - r, im[1] = im[0] - i;
    re[0] += r, im[0] += i;
  }
  for (int k = 0; k + 4 <= mSize; k += 4) {
    T* r = re + k;
    T* i = im + k;
    const T sumR = r[0] + r[1], sumI = i[0] + i[1], difR = r[0] - r[1], difI = i[0] - i[1];
    const T sumR2 = r[2] + r[3], sumI2 = i[2] + i[3], difR2 = r[2] - r[3], difI2 = i[2] - i[3];
    r[0] = sumR + sumR2, i[0] = sumI + sumI2;
    r[2] = sumR - sumR2, i[2] = sumI - sumI2;
    // Multiplying by -i turns (difR2, difI2) into (difI2, -difR2), hence the crossed parts and
    // signs.
    r[1] = difR + difI2, i[1] = difI - difR2;
    r[3] = difR - difI2, i[3] = difI + difR2;
  }
}

template <class T>
void Fft<T>::Forward(T* re, T* im) const {
  using L = Lanes<T>;
  for (const auto& [a, b] : mSwaps) {
    std::swap(re[a], re[b]);
    std::swap(im[a], im[b]);
  }
  FirstStages(re, im);
  const T* cos = mCos.data();
  const T* sin = mSin.data();
  for (int half = 4; half < mSize; half *= 2) {
    for (int block = 0; block < mSize; block += 2 * half) {
      T* upperR = re + block;
      T* upperI = im + block;
      T* lowerR = upperR + half;
      T* lowerI = upperI + half;
      // `half` is at least 4 and a power of two, so steps of 4 floats or 2 doubles come out even
      // and no remainder loop is needed.
      for (int j = 0; j < half; j += L::kCount) {
        const auto c = L::Load(cos + j), s = L::Load(sin + j);
        const auto r = L::Load(lowerR + j), i = L::Load(lowerI + j);
        const auto turnedR = r * c - i * s, turnedI = r * s + i * c;
        const auto ur = L::Load(upperR + j), ui = L::Load(upperI + j);
        L::Store(upperR + j, ur + turnedR);
        L::Store(upperI + j, ui + turnedI);
        L::Store(lowerR + j, ur - turnedR);
        L::Store(lowerI + j, ui - turnedI);
      }
    }
    // On to the factors of the next stage, which lie right behind these.
    cos += half;
    sin += half;
  }
}

// A real signal travels as a complex one of half the length: even samples in the real part, odd ones in the
// imaginary part. The two spectra are told apart by their symmetry.
template <class T>
RealFft<T>::RealFft(int size) : mSize(PowerOfTwo(size, 2)), mHalf(mSize / 2) {
  for (int k = 0; k <= mSize / 4; ++k) {
    const double angle = -2 * std::numbers::pi * k / mSize;
    mCos.push_back(static_cast<T>(std::cos(angle)));
    mSin.push_back(static_cast<T>(std::sin(angle)));
  }
}

template <class T>
void RealFft<T>::Forward(const T* signal, T* re, T* im) const {
  const int half = mSize / 2;
  for (int i = 0; i < half; ++i) {
    re[i] = signal[2 * i];
    im[i] = signal[2 * i + 1];
  }
  mHalf.Forward(re, im);
  // Bin 0 holds the sum of the even samples in its real part and that of the odd ones in its
  // imaginary part. Their sum and difference are the first and last bins, so both arrays need half
  // + 1 places.
  const T first = re[0];
  re[0] = first + im[0];
  re[half] = first - im[0];
  im[0] = im[half] = 0;
  // Bins k and m are worked out together because each needs the old values of both. The signal 1,
  // 2, 3, 4 gives 10, -2 + 2i and -2; there k and m are both 1, and both writes agree.
  for (int k = 1; k <= half / 2; ++k) {
    const int m = half - k;
    const T evenR = (re[k] + re[m]) / 2, evenI = (im[k] - im[m]) / 2;
    const T oddR = (im[k] + im[m]) / 2, oddI = (re[m] - re[k]) / 2;
    const T r = oddR * mCos[k] - oddI * mSin[k], i = oddR * mSin[k] + oddI * mCos[k];
    re[k] = evenR + r, im[k] = evenI + i;
    re[m] = evenR - r, im[m] = i - evenI;
  }
}

template <class T>
void RealFft<T>::Inverse(T* re, T* im, T* signal) const {
  const int half = mSize / 2;
  const T first = re[0], last = re[half];
  re[0] = first + last;
  im[0] = first - last;
  for (int k = 1; k <= half / 2; ++k) {
    const int m = half - k;
    // Without the halving that Forward does, everything here is twice as large. With the half-size
    // transform's own factor, that makes the promised factor of mSize.
    const T evenR = re[k] + re[m], evenI = im[k] - im[m];
    const T r = re[k] - re[m], i = im[k] + im[m];
    const T oddR = r * mCos[k] + i * mSin[k], oddI = i * mCos[k] - r * mSin[k];
    re[k] = evenR - oddI, im[k] = evenI + oddR;
    re[m] = evenR + oddI, im[m] = oddR - evenI;
  }
  mHalf.Inverse(re, im);
  for (int i = 0; i < half; ++i) {
    signal[2 * i] = re[i];
    signal[2 * i + 1] = im[i];
  }
}

// The templates are defined only in this source, so another T would need its own line here and in
// the header.
template class Fft<float>;
template class Fft<double>;
template class RealFft<float>;
template class RealFft<double>;
