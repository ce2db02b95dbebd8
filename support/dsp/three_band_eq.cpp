#include "support/dsp/three_band_eq.h"

#include <cmath>
#include <numbers>

// The usual second-order shelves and bell. A treble shelf is a bass shelf seen from the other end of the
// spectrum. `turn` is the angle per frame, `gain` in dB.
void ThreeBandEQ::Section::Tune(int kind, double turn, double gain) {
  const double a = std::pow(10, gain / 40);
  double a0;
  if (kind == kBell) {
    const double alpha = std::sin(turn) / 2;
    a0 = 1 + alpha / a;
    b0 = 1 + alpha * a;
    b2 = 1 - alpha * a;
    a1 = b1 = -2 * std::cos(turn);
    a2 = 1 - alpha / a;
  } else {
    constexpr double kSlope = 0.707;
    const double c = kind * std::cos(turn), sum = a + 1, gap = a - 1;
    const double width = std::sin(turn) * std::sqrt(a * ((a + 1 / a) * (1 / kSlope - 1) + 2));
    a0 = sum + gap * c + width;
    b0 = a * (sum - gap * c + width);
    b1 = kind * 2 * a * (gap - sum * c);
    b2 = a * (sum - gap * c - width);
    a1 = kind * -2 * (gap + sum * c);
    a2 = sum + gap * c - width;
  }
  for (double* x : {&b0, &b1, &b2, &a1, &a2}) *x /= a0;
}

void ThreeBandEQ::SetGains(double low, double mid, double high, double sampleRate) {
  if (low == mLow && mid == mMid && high == mHigh && sampleRate == mSampleRate) return;
  mLow = low, mMid = mid, mHigh = high, mSampleRate = sampleRate;
  const double hertz = 2 * std::numbers::pi / sampleRate;
  mSections[0].Tune(kLowShelf, 200 * hertz, low);
  mSections[1].Tune(kBell, 1000 * hertz, mid);
  mSections[2].Tune(kHighShelf, 4000 * hertz, high);
}

void ThreeBandEQ::Reset() {
  for (Section& s : mSections) s.x1 = s.x2 = s.y1 = s.y2 = 0;
}

template <class Sample>
void ThreeBandEQ::Run(Sample* signal, int frames) {
  for (Section& kept : mSections) {
    Section s = kept;
    for (int i = 0; i < frames; ++i) {
      const double x = signal[i];
      const double y = s.b0 * x + s.b1 * s.x1 + s.b2 * s.x2 - s.a1 * s.y1 - s.a2 * s.y2;
      s.x2 = s.x1, s.x1 = x, s.y2 = s.y1, s.y1 = y;
      signal[i] = static_cast<Sample>(y);
    }
    if (!std::isfinite(s.y1) || !std::isfinite(s.y2)) s.x1 = s.x2 = s.y1 = s.y2 = 0;
    kept = s;
  }
}
void ThreeBandEQ::Process(float* signal, int frames) {
  Run(signal, frames);
}
void ThreeBandEQ::Process(double* signal, int frames) {
  Run(signal, frames);
}
