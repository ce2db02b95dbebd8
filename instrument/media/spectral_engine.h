#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "support/dsp/fft.h"

enum class ESpectralWindow { BlackmanHarris, Hann, Hamming, Flat, Gaussian, Rect };
enum class ESpectralPalette { Psy, Nephrite, Cyan, Amethyst, Solar, Mono };

// Makes one column of a waterfall display from a stretch of sound, and tells its strongest tone. Rows lie
// evenly on a warped logarithmic axis from 20 Hz to 20 kHz, or to half the sample rate. Settings outside
// their range count as the nearest inside, or are ignored; each takes effect at once. One thread at a time.
class SpectralEngine {
 public:
  SpectralEngine();

  void SetFFTSize(int size);  // 512 to 8192, rounded up to a power of two
  int FFTSize() const { return mSize; }
  void SetSampleRate(double rate);
  void SetWindowAlgorithm(ESpectralWindow window);
  void SetLogCurve(float exponent);         // 0.2 to 3; above 1, low tones get more rows
  void SetGatingThreshold(float decibels);  // -120 to -20; what is below is 0
  void SetPalette(ESpectralPalette palette);

  // Takes FFTSize() samples. The column has values from 0 to 1, the lowest frequency first. Allocates only
  // when the number of rows changes.
  void Process(const float* samples, float* column, int rows, float& peakHz, float& peakDb);

  // R is the lowest byte; quiet places are transparent.
  uint32_t GetColorRGBA(float value) const;
  // Heights count from 0 at the lowest frequency to 1.
  float YToFrequency(float y) const;
  float FrequencyToY(float hertz) const;

  static const char* GetWindowName(ESpectralWindow window);
  static const char* GetPaletteName(ESpectralPalette palette);

 private:
  // The bins that a row covers, and how far its middle lies behind the first.
  struct Row {
    int first, last;
    float part;
  };
  double Top() const;
  void RebuildWindow();
  void RebuildRows(int rows);
  void FindPeak(float& hertz, float& decibels) const;

  int mSize = 0;
  double mSampleRate = 48000;
  ESpectralWindow mWindow = ESpectralWindow::BlackmanHarris;
  float mLogCurve = 1;
  float mGate = -90;
  std::unique_ptr<RealFft<float>> mFft;
  std::vector<float> mWindowTable;  // with the scale that makes a full sine 0 dB
  std::vector<float> mSamples, mRe, mIm;
  std::vector<float> mPower, mDecibels;
  std::vector<Row> mRows;
  std::array<uint32_t, 256> mColors{};
};
