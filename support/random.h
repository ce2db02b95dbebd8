#pragma once

#include <cstdint>

// A small generator for sound and tests: equal seeds give equal rows on every machine. Not for secrets.
class Random {
 public:
  explicit constexpr Random(uint64_t seed = 0) : mState(seed) {}

  constexpr uint64_t Next() {
    uint64_t x = mState += 0x9E3779B97F4A7C15u;
    x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9u;
    x = (x ^ (x >> 27)) * 0x94D049BB133111EBu;
    return x ^ (x >> 31);
  }
  // 0 <= value < 1.
  constexpr double Uniform() { return static_cast<double>(Next() >> 11) * 0x1p-53; }
  constexpr double Uniform(double low, double high) { return low + (high - low) * Uniform(); }
  // -1 <= value < 1: white noise.
  constexpr double Bipolar() { return 2 * Uniform() - 1; }
  // 0 to count - 1; 0 when there is nothing to choose from.
  constexpr int Below(int count) { return count > 0 ? static_cast<int>(((Next() >> 32) * count) >> 32) : 0; }

 private:
  uint64_t mState;
};
