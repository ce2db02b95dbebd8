#pragma once

#include <vector>

// Reads a signal between its samples, clean up to the highest pitches. A scale below 1 lowers the limit, for
// reading at a lower rate.
class SincTable {
 public:
  static constexpr int kReach = 32;  // samples at each side
  static constexpr int kTaps = 2 * kReach;

  explicit SincTable(double scale);

  // The weights for sample - kReach + 1 to sample + kReach, at 0 <= fraction < 1 behind `sample`.
  void Weights(double fraction, float* weights) const;

 private:
  static constexpr int kPhases = 512;
  std::vector<float> mRows;
};
