#pragma once

#include "support/dsp/delay_line.h"

// Reads a line that moves between its samples. Eight of them tell what lies there up to the highest pitches,
// where two would dull the sound and hiss.
class EightPoints {
 public:
  static constexpr int kNearest = 4;  // samples back

  static const EightPoints& Get();

  // `delay` samples back, and at least kNearest.
  double Read(const DelayLine& line, double delay) const {
    const int whole = static_cast<int>(delay);
    const double place = (delay - whole) * kPhases;
    const int phase = static_cast<int>(place);
    const double between = place - phase;
    const double *at = line.Back(whole + 4), *row = mRows[phase], *next = mRows[phase + 1];
    double sum = 0;
    for (int i = 0; i < 8; ++i) sum += at[i] * (row[i] + between * (next[i] - row[i]));
    return sum;
  }

 private:
  static constexpr int kPhases = 256;
  EightPoints();

  double mRows[kPhases + 1][8];
};
