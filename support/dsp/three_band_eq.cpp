/*
 * Sends the signal through a low shelf, a bell and a high shelf, one after the other and in place,
 * so that each hears what the one before made. SetGains replaces only the coefficients; the
 * remembered samples stay, so a running signal goes on from where it was.
 */
#include "support/dsp/three_band_eq.h"

#include <cmath>
#include <numbers>

void ThreeBandEQ::SetGains(double low, double mid, double high, double sampleRate) {
  // mSampleRate starts at 0, so the first call works out the shapes even when all gains are 0.
  if (low == mLow && mid == mMid && high == mHigh && sampleRate == mSampleRate) return;
  mLow = low, mMid = mid, mHigh = high, mSampleRate = sampleRate;
  const double hertz = 2 * std::numbers::pi / sampleRate;
  const auto shelf = [](double turn, double gain) {
    constexpr double kSlope = 0.707;
    const double a = std::pow(10, gain / 40);
    return std::sin(turn) / 2 * std::sqrt((a + 1 / a) * (1 / kSlope - 1) + 2);
  };
  mSections[0].shape = Biquad::LowShelf(200 * hertz, low, shelf(200 * hertz, low));
  mSections[1].shape = Biquad::Peak(1000 * hertz, mid, std::sin(1000 * hertz) / 2);
  mSections[2].shape = Biquad::HighShelf(4000 * hertz, high, shelf(4000 * hertz, high));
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
      const Biquad& c = s.shape;
      const double y = c.b0 * x + c.b1 * s.x1 + c.b2 * s.x2 - c.a1 * s.y1 - c.a2 * s.y2;
      s.x2 = s.x1, s.x1 = x, s.y2 = s.y1, s.y1 = y;
      signal[i] = static_cast<Sample>(y);
    }
    // A result that is not finite would come back through y1 and y2 for ever, so the section
    // starts afresh.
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
