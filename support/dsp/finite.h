#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>

// Whether a signal holds neither infinities nor anything that isn't a number.
inline bool AllFinite(const double* signal, int frames) {
  double sums[8] = {};  // zero times anything finite is zero
  int i = 0;
  for (; i + 8 <= frames; i += 8)
    for (int k = 0; k < 8; ++k) sums[k] += signal[i + k] * 0.0;
  for (; i < frames; ++i) sums[0] += signal[i] * 0.0;
  for (int k = 0; k < 4; ++k) sums[k] += sums[k + 4];
  return (sums[0] + sums[1]) + (sums[2] + sums[3]) == 0.0;
}

// Silence: the first one is zero, and each is like the one before.
inline bool IsZero(const double* signal, int frames) {
  return frames <= 0 ||
         (signal[0] == 0 && std::memcmp(signal, signal + 1, sizeof(double) * (frames - 1)) == 0);
}

// The largest magnitude. What isn't a number doesn't count.
inline double PeakOf(const double* signal, int frames) {
  double peaks[4] = {};
  int i = 0;
  for (; i + 4 <= frames; i += 4)
    for (int k = 0; k < 4; ++k) peaks[k] = std::max(peaks[k], std::fabs(signal[i + k]));
  for (; i < frames; ++i) peaks[0] = std::max(peaks[0], std::fabs(signal[i]));
  return std::max({peaks[0], peaks[1], peaks[2], peaks[3]});
}

inline void ZeroNonFinite(double* signal, int frames) {
  if (AllFinite(signal, frames)) return;
  for (int i = 0; i < frames; ++i)
    if (!std::isfinite(signal[i])) signal[i] = 0;
}
