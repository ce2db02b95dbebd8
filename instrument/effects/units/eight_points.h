#pragma once

#include "instrument/effects/units/double_lanes.h"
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
    const auto part = [&](int i) {
      const Pair weights = LoadPair(row + i);
      return LoadPair(at + i) * (weights + between * (LoadPair(next + i) - weights));
    };
    const Pair sums = (part(0) + part(2)) + (part(4) + part(6));
    return sums[0] + sums[1];
  }

 private:
  static constexpr int kPhases = 256;
  EightPoints();

  double mRows[kPhases + 1][8];
};
