/*
 * Measures the filter as a linear system and evaluates that at single frequencies. The constructor
 * runs one frame from a probe in the input and from one in each remembered value, and reads the
 * matrices off the results. Simplify then reshapes them once, so that Magnitude has only a small
 * elimination to do for each frequency.
 */
#include "support/dsp/filter_response.h"

#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

namespace {
constexpr float kProbe = 0x1p-10f;  // so quiet that the filter doesn't bend it
}

FilterSmallSignalResponse::FilterSmallSignalResponse(const FilterSetup& setup, float cutoff, float resonance)
    : mSampleRate(setup.sampleRate) {
  const FilterState::Structure structure = FilterState::For(setup);
  mSize = FilterState::ValueCount(structure);
  // A filter that is off has nothing to remember; mDirect stays 1, and so does every magnitude.
  if (mSize == 0) return;
  // One channel for the input, and one for each value that the filter remembers.
  float signals[kMost + 1] = {kProbe};
  FilterState states[kMost + 1];
  FilterChannel channels[kMost + 1];
  for (int i = 0; i <= mSize; ++i) {
    // Set beforehand, because ProcessFilters would otherwise reset the state and wipe out the
    // probe.
    states[i].structure = structure;
    if (i > 0) states[i].values[i - 1] = kProbe;
    channels[i] = {&signals[i], &cutoff, &resonance, &states[i]};
  }
  // One frame is enough, so single floats serve as the rows of cutoff and resonance.
  ProcessFilters(setup, channels, mSize + 1, 1);
  mDirect = signals[0] / kProbe;
  for (int i = 0; i < mSize; ++i) {
    mInput[i] = states[0].values[i] / kProbe;
    mOutput[i] = signals[i + 1] / kProbe;
    // Channel j + 1 began with value j alone, so what it holds now is column j of the matrix.
    for (int j = 0; j < mSize; ++j) mStep[i][j] = states[j + 1].values[i] / kProbe;
  }
  Simplify();
}

// The same filter with other values to remember, chosen so that each depends on no more than one before it.
// Then a frequency costs hundreds of operations, not thousands.
void FilterSmallSignalResponse::Simplify() {
  for (int m = 1; m < mSize - 1; ++m) {
    int pivot = m;
    for (int i = m + 1; i < mSize; ++i) {
      if (std::fabs(mStep[i][m - 1]) > std::fabs(mStep[pivot][m - 1])) pivot = i;
    }
    if (mStep[pivot][m - 1] == 0) continue;
    if (pivot != m) {
      std::swap(mStep[pivot], mStep[m]);
      // Renaming two values swaps columns as well as rows, and the input and output weights with
      // them.
      for (int i = 0; i < mSize; ++i) std::swap(mStep[i][pivot], mStep[i][m]);
      std::swap(mInput[pivot], mInput[m]);
      std::swap(mOutput[pivot], mOutput[m]);
    }
    for (int i = m + 1; i < mSize; ++i) {
      const double factor = mStep[i][m - 1] / mStep[m][m - 1];
      if (factor == 0) continue;
      for (int j = 0; j < mSize; ++j) mStep[i][j] -= factor * mStep[m][j];
      // Row i loses a multiple of row m, so column m must gain the same multiple of column i. Only
      // both together leave the response unchanged.
      for (int j = 0; j < mSize; ++j) mStep[j][m] += factor * mStep[j][i];
      mInput[i] -= factor * mInput[m];
      mOutput[m] += factor * mOutput[i];
    }
  }
}

double FilterSmallSignalResponse::Magnitude(double hertz) const {
  using Complex = std::complex<double>;
  const Complex z = std::polar(1.0, 2 * std::numbers::pi * hertz / mSampleRate);
  Complex rows[kMost][kMost], state[kMost];  // (z - step) * state = input
  for (int i = 0; i < mSize; ++i) {
    state[i] = mInput[i];
    // Simplify left zeros further to the left, so each row starts one place before the diagonal.
    for (int j = std::max(i - 1, 0); j < mSize; ++j) rows[i][j] = (i == j ? z : 0.0) - mStep[i][j];
  }
  for (int i = 0; i + 1 < mSize; ++i) {
    // The larger of the two possible pivots keeps the factor at 1 or below and rounding errors
    // small.
    if (std::norm(rows[i + 1][i]) > std::norm(rows[i][i])) {
      for (int j = i; j < mSize; ++j) std::swap(rows[i][j], rows[i + 1][j]);
      std::swap(state[i], state[i + 1]);
    }
    // This is a squared magnitude: a pivot below 1e-20 counts as zero, and the equations have no
    // usable solution.
    if (std::norm(rows[i][i]) < 1e-40) return 0;
    const Complex factor = rows[i + 1][i] / rows[i][i];
    for (int j = i + 1; j < mSize; ++j) rows[i + 1][j] -= factor * rows[i][j];
    state[i + 1] -= factor * state[i];
  }
  Complex output = mDirect;
  // Solved from the last value upwards, since each row still depends on the later ones.
  for (int i = mSize - 1; i >= 0; --i) {
    if (std::norm(rows[i][i]) < 1e-40) return 0;
    for (int j = i + 1; j < mSize; ++j) state[i] -= rows[i][j] * state[j];
    state[i] /= rows[i][i];
    output += mOutput[i] * state[i];
  }
  const double magnitude = std::abs(output);
  return std::isfinite(magnitude) ? magnitude : 0;
}
