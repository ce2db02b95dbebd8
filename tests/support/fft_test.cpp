/*
 * Checks the fast transforms against the defining sum, for float and double and for complex and
 * real signals, at every power of two up to 1024. Each signal goes forward, is compared with the
 * slow result, then comes back and is compared with the input.
 */
#include "support/dsp/fft.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "support/random.h"

namespace {

using Spectrum = std::vector<std::complex<double>>;

Spectrum SlowTransform(const Spectrum& signal) {
  const size_t size = signal.size();
  Spectrum result(size);
  for (size_t k = 0; k < size; ++k) {
    for (size_t n = 0; n < size; ++n) {
      // The factor repeats every size steps, so the remainder keeps the angle below one turn and
      // the reference exact.
      result[k] += signal[n] * std::polar(1.0, -2 * std::numbers::pi * static_cast<double>(k * n % size) /
                                                   static_cast<double>(size));
    }
  }
  return result;
}

template <class T>
void CheckAgainstTheSum(int size, bool realSignal, double tolerance) {
  SCOPED_TRACE(size);
  // Seeded with the size, so a failure can be repeated.
  Random random(size);
  Spectrum signal(size);
  for (auto& x : signal) x = {random.Bipolar(), realSignal ? 0 : random.Bipolar()};
  const Spectrum expected = SlowTransform(signal);
  std::vector<T> re(size + 1), im(size + 1), in(size), back(size);
  for (int i = 0; i < size; ++i) {
    re[i] = in[i] = static_cast<T>(signal[i].real());
    im[i] = static_cast<T>(signal[i].imag());
  }
  const RealFft<T> real(size);
  const Fft<T> complex(size);
  if (realSignal) {
    real.Forward(in.data(), re.data(), im.data());
  } else {
    complex.Forward(re.data(), im.data());
  }
  // The spectrum of a real signal mirrors itself, so the real transform gives only its first
  // Bins() values.
  for (int k = 0; k < (realSignal ? real.Bins() : size); ++k) {
    ASSERT_NEAR(re[k], expected[k].real(), tolerance) << k;
    ASSERT_NEAR(im[k], expected[k].imag(), tolerance) << k;
  }
  if (realSignal) {
    real.Inverse(re.data(), im.data(), back.data());
  } else {
    complex.Inverse(re.data(), im.data());
    std::copy_n(re.begin(), size, back.begin());
  }
  // Neither direction scales: there and back multiplies by size, which is divided out here. For
  // complex signals only the real part is compared on the way back.
  for (int i = 0; i < size; ++i) ASSERT_NEAR(back[i] / size, in[i], tolerance) << i;
}

}  // namespace

TEST(Fft, EqualsThePlainSumAndComesBack) {
  for (int size = 1; size <= 1024; size *= 2) {
    CheckAgainstTheSum<float>(size, false, 2e-4);
    CheckAgainstTheSum<double>(size, false, 1e-11);
    if (size == 1) continue;
    CheckAgainstTheSum<float>(size, true, 2e-4);
    CheckAgainstTheSum<double>(size, true, 1e-11);
  }
}
