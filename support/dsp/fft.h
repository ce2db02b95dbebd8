#pragma once

#include <cstdint>
#include <utility>
#include <vector>

// A plan for discrete Fourier transforms of one size. Making it allocates and works out the tables; running
// it does neither, and any number of threads may share one. No direction scales: there and back again
// multiplies by the size. T is float or double.
template <class T>
class Fft {
 public:
  explicit Fft(int size);  // a power of two; others are rounded up
  int Size() const { return mSize; }

  // In place. Bin k of the forward transform is the sum of x[n] * e^(-2 pi i k n / size).
  void Forward(T* re, T* im) const;
  void Inverse(T* re, T* im) const { Forward(im, re); }

 private:
  void FirstStages(T* re, T* im) const;

  int mSize;
  std::vector<std::pair<uint32_t, uint32_t>> mSwaps;  // into bit-reversed order
  std::vector<T> mCos, mSin;  // per stage from 8 points up: half of its size, one stage behind the other
};

// The same for real signals, in half the time. A spectrum has size / 2 + 1 bins; the first and the last one
// are real.
template <class T>
class RealFft {
 public:
  explicit RealFft(int size);  // a power of two from 2 on
  int Size() const { return mSize; }
  int Bins() const { return mSize / 2 + 1; }

  void Forward(const T* signal, T* re, T* im) const;
  void Inverse(T* re, T* im, T* signal) const;  // uses up the spectrum

 private:
  int mSize;
  Fft<T> mHalf;
  std::vector<T> mCos, mSin;
};

extern template class Fft<float>;
extern template class Fft<double>;
extern template class RealFft<float>;
extern template class RealFft<double>;
