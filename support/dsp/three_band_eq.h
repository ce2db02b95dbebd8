#pragma once

#include "support/dsp/biquad.h"

// Bass, middle and treble of one channel: shelves at 200 Hz and 4 kHz, a bell at 1 kHz.
class ThreeBandEQ {
 public:
  // Gains in dB. They may move while it runs; setting the same ones again costs nothing.
  void SetGains(double low, double mid, double high, double sampleRate);
  void Reset();
  void Process(float* signal, int frames);
  void Process(double* signal, int frames);

 private:
  struct Section {
    Biquad shape;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  };
  template <class Sample>
  void Run(Sample* signal, int frames);

  Section mSections[3];
  double mLow = 0, mMid = 0, mHigh = 0, mSampleRate = 0;
};
