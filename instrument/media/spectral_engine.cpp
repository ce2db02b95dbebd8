/*
 * Turns a block of samples into display levels: window, transform, power and decibels for each
 * bin, then one level for each row. The setters rebuild the tables that depend on them, so Process
 * mostly just reads: the window follows the size, and the rows follow the size, the rate and the
 * curve. YToFrequency and FrequencyToY are inverses over the same axis, and RebuildRows places the
 * rows with the former. Colours come from a table of their own that only SetPalette changes.
 */
#include "instrument/media/spectral_engine.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <span>

namespace {

constexpr double kLowest = 20, kHighest = 20000;
// As a power this is -120 dB. Single bins use its square, -240 dB, so that the logarithm never
// gets 0.
constexpr float kFloor = 1e-12f;

constexpr const char* kWindowNames[] = {"B/H", "Hann", "Hamming", "Flat", "Gaussian", "Rect"};
constexpr const char* kPaletteNames[] = {"Psy", "Nephrite", "Cyan", "Amethyst", "Solar", "Mono"};

// Sums of cosines: what belongs to the whole window, to one turn, to two turns ...
constexpr double kCosines[][5] = {
    {0.35875, -0.48829, 0.14128, -0.01168},
    {0.5, -0.5},
    {0.54, -0.46},
    {0.21557895, -0.41663158, 0.277263158, -0.083578947, 0.006947368},
};

// Positions must rise strictly from 0 to 1: SetPalette divides by their distances and stops its
// search at the last one.
struct Anchor {
  float position;
  uint8_t r, g, b, a;
};
constexpr Anchor kPsy[] = {{0, 0, 0, 0, 0},
                           {0.05f, 10, 20, 90, 45},
                           {0.15f, 30, 60, 220, 110},
                           {0.32f, 130, 20, 190, 175},
                           {0.5f, 210, 25, 140, 225},
                           {0.68f, 255, 115, 10, 245},
                           {0.85f, 255, 230, 40, 255},
                           {1, 255, 255, 255, 255}};
constexpr Anchor kNephrite[] = {
    {0, 0, 0, 0, 0},           {0.05f, 0, 40, 25, 45},    {0.15f, 0, 95, 55, 110}, {0.35f, 0, 175, 85, 175},
    {0.58f, 0, 240, 125, 230}, {0.8f, 80, 255, 200, 255}, {1, 255, 255, 255, 255}};
constexpr Anchor kCyan[] = {{0, 0, 0, 0, 0},           {0.05f, 0, 30, 70, 45},    {0.15f, 0, 70, 160, 110},
                            {0.35f, 0, 150, 235, 175}, {0.58f, 0, 215, 255, 230}, {0.8f, 120, 245, 255, 255},
                            {1, 255, 255, 255, 255}};
constexpr Anchor kAmethyst[] = {{0, 0, 0, 0, 0},
                                {0.05f, 40, 8, 55, 45},
                                {0.15f, 95, 15, 115, 110},
                                {0.35f, 155, 35, 195, 175},
                                {0.58f, 210, 60, 245, 230},
                                {0.8f, 250, 130, 255, 255},
                                {1, 255, 255, 255, 255}};
constexpr Anchor kSolar[] = {
    {0, 0, 0, 0, 0},          {0.05f, 65, 10, 10, 45},    {0.15f, 160, 20, 20, 110},
    {0.38f, 235, 85, 0, 175}, {0.62f, 255, 195, 25, 230}, {0.82f, 255, 250, 140, 255},
    {1, 255, 255, 255, 255}};
constexpr Anchor kMono[] = {{0, 0, 0, 0, 0},
                            {0.05f, 25, 30, 38, 45},
                            {0.15f, 55, 60, 70, 110},
                            {0.38f, 120, 130, 145, 175},
                            {0.65f, 185, 195, 210, 230},
                            {0.85f, 235, 240, 250, 255},
                            {1, 255, 255, 255, 255}};
// In the order of ESpectralPalette, whose value is the index, as it is for the names.
constexpr std::span<const Anchor> kPalettes[] = {kPsy, kNephrite, kCyan, kAmethyst, kSolar, kMono};

template <class Enum, size_t N>
const char* NameOf(Enum value, const char* const (&names)[N], const char* other) {
  // A negative value becomes a huge index and so gets the fallback too.
  const auto index = static_cast<size_t>(value);
  return index < N ? names[index] : other;
}

double WindowAt(ESpectralWindow window, int i, int size) {
  if (window == ESpectralWindow::Rect) return 1;
  if (window == ESpectralWindow::Gaussian) {
    // The deviation is 0.4 of half the window, so the ends lie at x = 2.5, where the value is
    // about 0.044.
    const double half = (size - 1) / 2.0, x = (i - half) / (0.4 * half);
    return std::exp(-0.5 * x * x);
  }
  // Only the first four windows have a row in the table. Factors left out there are 0 and add
  // nothing.
  double value = 0;
  for (int k = 0; k < 5; ++k)
    value += kCosines[static_cast<int>(window)][k] * std::cos(2 * std::numbers::pi * k * i / (size - 1));
  return value;
}

}  // namespace

// No rows exist yet, so this first call also sets up the 1024 that RebuildRows falls back to.
SpectralEngine::SpectralEngine() {
  SetFFTSize(4096);
  SetPalette(ESpectralPalette::Psy);
}

void SpectralEngine::SetFFTSize(int size) {
  // 3000 becomes 4096. The upper limit is itself a power of two, so rounding up can't exceed it.
  mSize = static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::clamp(size, 512, 8192))));
  mFft = std::make_unique<RealFft<float>>(mSize);
  mSamples.assign(mSize, 0);
  mRe.assign(mFft->Bins(), 0);
  mIm.assign(mFft->Bins(), 0);
  mPower.assign(mFft->Bins(), 0);
  mDecibels.assign(mFft->Bins(), -120);
  RebuildWindow();
  // The bins have a new width, so the same number of rows must be mapped again.
  RebuildRows(static_cast<int>(mRows.size()));
}

void SpectralEngine::SetSampleRate(double rate) {
  // Written this way round, the test also refuses NaN. Changes of up to 1 Hz aren't worth new
  // rows.
  if (!(rate > 1000) || std::abs(rate - mSampleRate) <= 1) return;
  mSampleRate = rate;
  RebuildRows(static_cast<int>(mRows.size()));
}

void SpectralEngine::SetWindowAlgorithm(ESpectralWindow window) {
  if (static_cast<unsigned>(window) >= std::size(kWindowNames)) return;
  mWindow = window;
  RebuildWindow();
}

void SpectralEngine::SetLogCurve(float exponent) {
  mLogCurve = std::clamp(exponent, 0.2f, 3.0f);
  RebuildRows(static_cast<int>(mRows.size()));
}

void SpectralEngine::SetGatingThreshold(float decibels) {
  mGate = std::clamp(decibels, -120.0f, -20.0f);
}

void SpectralEngine::SetPalette(ESpectralPalette palette) {
  if (static_cast<unsigned>(palette) >= std::size(kPalettes)) return;
  const Anchor* from = kPalettes[static_cast<int>(palette)].data();
  // As t only grows, `from` moves forward through the anchors. For Psy, i = 32 gives t = 0.125,
  // which is 0.75 of the way from 0.05 to 0.15, so blue is 90 + 130 * 0.75 = 188.
  for (int i = 0; i < 256; ++i) {
    const float t = static_cast<float>(i) / 255;
    while (t > from[1].position) ++from;
    const float part = (t - from->position) / (from[1].position - from->position);
    const auto mix = [part](uint8_t a, uint8_t b) { return static_cast<uint32_t>(a + (b - a) * part); };
    mColors[i] = mix(from->r, from[1].r) | mix(from->g, from[1].g) << 8 | mix(from->b, from[1].b) << 16 |
                 mix(from->a, from[1].a) << 24;
  }
}

void SpectralEngine::RebuildWindow() {
  std::vector<double> window(mSize);
  double sum = 0;
  for (int i = 0; i < mSize; ++i) sum += window[i] = WindowAt(mWindow, i, mSize);
  mWindowTable.resize(mSize);
  // In an unscaled transform, a sine on a bin gives half its amplitude times the sum of the
  // window. Twice the inverse of that sum brings it back to the amplitude.
  for (int i = 0; i < mSize; ++i) mWindowTable[i] = static_cast<float>(window[i] * 2 / sum);
}

double SpectralEngine::Top() const {
  return std::min(mSampleRate / 2, kHighest);
}

// At 48000 Hz the middle is 20 * 1000^0.5 = 632 Hz with an exponent of 1, and 112 Hz with 2.
float SpectralEngine::YToFrequency(float y) const {
  return static_cast<float>(kLowest *
                            std::pow(Top() / kLowest, std::pow(std::clamp(y, 0.0f, 1.0f), mLogCurve)));
}

float SpectralEngine::FrequencyToY(float hertz) const {
  // Catches NaN as well, and keeps the logarithm below from being negative, which the power
  // couldn't take.
  if (!(hertz > kLowest)) return 0;
  if (hertz >= Top()) return 1;
  return static_cast<float>(std::pow(std::log(hertz / kLowest) / std::log(Top() / kLowest), 1 / mLogCurve));
}

void SpectralEngine::RebuildRows(int rows) {
  if (rows < 1) rows = 1024;
  mRows.resize(rows);
  const double hertzPerBin = mSampleRate / mSize;
  const auto place = [&](double row) {
    return YToFrequency(static_cast<float>(row / std::max(rows - 1, 1))) / hertzPerBin;
  };
  const auto bin = [&](double row) { return std::clamp(static_cast<int>(place(row)), 0, mSize / 2); };
  // A row reaches half a row to both sides. At 48000 Hz, size 4096 and 1024 rows, row 0 lies at
  // bin 1.71 and gets first = last = 1 and part 0.71, while row 1023 covers bins 1700 to 1706.
  for (int i = 0; i < rows; ++i) {
    const int first = bin(i - 0.5);
    mRows[i] = {first, std::max(bin(i + 0.5), first),
                static_cast<float>(std::clamp(place(i) - first, 0.0, 1.0))};
  }
}

void SpectralEngine::Process(const float* samples, float* column, int rows, float& peakHz, float& peakDb) {
  // On such input the column and both peak values stay as they were.
  if (!samples || !column || rows < 1) return;
  if (rows != static_cast<int>(mRows.size())) RebuildRows(rows);
  for (int i = 0; i < mSize; ++i) mSamples[i] = samples[i] * mWindowTable[i];
  mFft->Forward(mSamples.data(), mRe.data(), mIm.data());
  const int last = mSize / 2;
  for (int k = 0; k <= last; ++k) {
    mPower[k] = mRe[k] * mRe[k] + mIm[k] * mIm[k];
    mDecibels[k] = 10 * std::log10(std::max(mPower[k], kFloor * kFloor));
  }
  FindPeak(peakHz, peakDb);

  for (int r = 0; r < rows; ++r) {
    const Row& row = mRows[r];
    float level;
    // Low rows are narrower than a bin, so they blend two neighbours, or many rows would show the
    // same step. The last bin has no neighbour and uses itself.
    if (row.last <= row.first + 1) {
      const float next = mDecibels[std::min(row.first + 1, last)];
      level = mDecibels[row.first] + (next - mDecibels[row.first]) * row.part;
    } else {
      // Wide rows add up the power of their bins, so a narrow tone can't fall between rows. Three
      // bins of -20 dB give -15.2 dB.
      float loudest = mDecibels[row.first], power = 0;
      for (int k = row.first; k <= row.last; ++k) {
        loudest = std::max(loudest, mDecibels[k]);
        power += mPower[k];
      }
      level = std::max(loudest, 10 * std::log10(std::max(power, kFloor)));
    }
    // With a gate of -90, a level of -45 dB gives 0.5, and 0 dB or more gives 1. The gate is at
    // most -20, so this never divides by 0.
    column[r] = level > mGate ? std::min((level - mGate) / -mGate, 1.0f) : 0;
  }
}

// Bin 0 can't be the peak, so a constant offset isn't taken for a tone. If no bin exceeds -120 dB,
// the result is 0 Hz at -120 dB.
void SpectralEngine::FindPeak(float& hertz, float& decibels) const {
  int peak = 0;
  decibels = -120;
  for (int k = 1; k <= mSize / 2; ++k) {
    if (mDecibels[k] > decibels) decibels = mDecibels[peak = k];
  }
  double place = peak;
  if (peak > 0 && peak < mSize / 2) {
    // The top of the parabola through the bin and its neighbours.
    const float before = mDecibels[peak - 1], behind = mDecibels[peak + 1];
    const float bend = before - 2 * decibels + behind;
    if (std::abs(bend) > 1e-6f) {
      // With -6, 0 and -3 dB, the bend is -9 and the offset 0.5 * -3 / -9 = 0.17 towards the
      // louder neighbour, which lifts the peak by 0.125 dB. The limit matters at bin 1, since bin
      // 0 may be louder than the peak.
      const float offset = std::clamp(0.5f * (before - behind) / bend, -0.5f, 0.5f);
      decibels -= 0.25f * (before - behind) * offset;
      place += offset;
    }
  }
  hertz = static_cast<float>(place * mSampleRate / mSize);
}

uint32_t SpectralEngine::GetColorRGBA(float value) const {
  // Rounds to the nearest entry, so 0.5 takes 128. Negative values and NaN take entry 0.
  return mColors[value > 0 ? static_cast<int>(std::min(value, 1.0f) * 255 + 0.5f) : 0];
}

const char* SpectralEngine::GetWindowName(ESpectralWindow window) {
  return NameOf(window, kWindowNames, "Win");
}
const char* SpectralEngine::GetPaletteName(ESpectralPalette palette) {
  return NameOf(palette, kPaletteNames, "Palette");
}
