#pragma once

#include <cmath>

// Whether a signal holds neither infinities nor anything that isn't a number.
inline bool AllFinite(const double* signal, int frames) {
  double sums[4] = {};  // zero times anything finite is zero
  int i = 0;
  for (; i + 4 <= frames; i += 4)
    for (int k = 0; k < 4; ++k) sums[k] += signal[i + k] * 0.0;
  for (; i < frames; ++i) sums[0] += signal[i] * 0.0;
  return sums[0] + sums[1] + sums[2] + sums[3] == 0.0;
}

inline void ZeroNonFinite(double* signal, int frames) {
  if (AllFinite(signal, frames)) return;
  for (int i = 0; i < frames; ++i)
    if (!std::isfinite(signal[i])) signal[i] = 0;
}
