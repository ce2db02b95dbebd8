#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "support/dsp/fft.h"

// Magnitudes of a signal whose length is a power of two, seen through a window that hides nothing down to
// -160 dB.
class Spectrum {
 public:
  static constexpr int kReach = 8;  // bins on either side of a tone that belong to it

  Spectrum(const std::vector<float>& signal, double sampleRate)
      : mBinHertz(sampleRate / static_cast<double>(signal.size())), mBins(signal.size() / 2 + 1) {
    constexpr double kWindow[] = {0.27105140069342, -0.43329793923448, 0.21812299954311, -0.06592544638803,
                                  0.01081174209837, -0.00077658482522, 0.00001388721735};
    const int size = static_cast<int>(signal.size());
    std::vector<double> x(size), im(mBins.size());
    for (int i = 0; i < size; ++i) {
      double window = 0;
      for (int k = 0; k < 7; ++k)
        window += kWindow[k] * std::cos(2 * std::numbers::pi * k * (i + 0.5) / size);
      x[i] = signal[i] * window / (size * kWindow[0] / 2);
    }
    RealFft<double>(size).Forward(x.data(), mBins.data(), im.data());
    for (size_t i = 0; i < mBins.size(); ++i) mBins[i] = std::hypot(mBins[i], im[i]);
  }

  // Amplitude of a tone, in dB.
  double Tone(double hertz) const {
    const int center = static_cast<int>(std::lround(hertz / mBinHertz));
    return Decibels(Peak(center - kReach, center + kReach));
  }
  // The loudest thing between two frequencies, in dB.
  double Loudest(double low, double high) const {
    return Decibels(Peak(static_cast<int>(low / mBinHertz), static_cast<int>(high / mBinHertz)));
  }
  // The loudest thing between two frequencies that is no harmonic of the fundamental, in dB.
  double LoudestBesideHarmonics(double fundamental, double low, double high) const {
    double loudest = 0;
    for (int i = static_cast<int>(low / mBinHertz); i <= high / mBinHertz; ++i) {
      const double harmonic = i * mBinHertz / fundamental;
      const double distance = std::abs(harmonic - std::round(harmonic)) * fundamental / mBinHertz;
      if (distance > kReach) loudest = std::max(loudest, mBins[i]);
    }
    return Decibels(loudest);
  }

 private:
  static double Decibels(double amplitude) { return 20 * std::log10(std::max(amplitude, 1e-12)); }
  double Peak(int first, int last) const {
    double peak = 0;
    for (int i = std::max(first, 0); i <= std::min(last, static_cast<int>(mBins.size()) - 1); ++i) {
      peak = std::max(peak, mBins[i]);
    }
    return peak;
  }

  double mBinHertz;
  std::vector<double> mBins;
};
