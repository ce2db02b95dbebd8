#pragma once

#include <algorithm>

#include "instrument/effects/units/double_lanes.h"
#include "support/dsp/delay_line.h"

// Reads a line that moves between its samples. Eight of them tell what lies there up to the highest pitches,
// where two would dull the sound and hiss.
class EightPoints {
 public:
  static constexpr int kNearest = 4;  // samples back

  static const EightPoints& Get();

  // `delay` samples back, and at least kNearest.
  VELMORA_INLINE double Read(const DelayLine& line, double delay) const {
    const Lanes sums = Products(line, delay, 0);
    return (sums[0] + sums[1]) + (sums[2] + sums[3]);
  }
  // What lies `delays` samples back, and at least kNearest, in each of the next frames. `written`: how many
  // of these frames the line holds already. Rows are read and written in fours.
  VELMORA_INLINE void Read(const DelayLine& line, const double* delays, int written, double* out,
                           int frames) const {
    for (int i = 0; i < frames; i += 4) {
      const int last = frames - 1;
      Lanes a = Products(line, delays[i], written - i);
      Lanes b = Products(line, delays[std::min(i + 1, last)], written - std::min(i + 1, last));
      Lanes c = Products(line, delays[std::min(i + 2, last)], written - std::min(i + 2, last));
      Lanes d = Products(line, delays[std::min(i + 3, last)], written - std::min(i + 3, last));
      Transpose(a, b, c, d);
      Store(out + i, (a + b) + (c + d));
    }
  }

 private:
  static constexpr int kPhases = 256;
  EightPoints();

  // The eight points by their weights, two in each lane.
  VELMORA_INLINE Lanes Products(const DelayLine& line, double delay, int written) const {
    const int whole = static_cast<int>(delay);
    const double place = (delay - whole) * kPhases;
    const int phase = static_cast<int>(place);
    const double between = place - phase;
    const double *at = line.Back(whole + 4 + written), *row = mRows[phase], *next = mRows[phase + 1];
    const Lanes first = Load(row), second = Load(row + 4);
    return Load(at) * (first + between * (Load(next) - first)) +
           Load(at + 4) * (second + between * (Load(next + 4) - second));
  }

  double mRows[kPhases + 1][8];
};
