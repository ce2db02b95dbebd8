#pragma once

#include <cstddef>
#include <vector>

// Reads a signal between its samples, from `kReach` of them at each side. `cutoff` is the frequency that is
// half as loud, as a share of the highest one; lower it for reading at a lower rate. The higher `window`, the
// less is left of what lies far beyond, and the wider is the way there.
template <int kReach_>
class SincTable {
 public:
  static constexpr int kReach = kReach_;
  static constexpr int kTaps = 2 * kReach;

  SincTable(double cutoff, double window);

  // The weights for sample - kReach + 1 to sample + kReach, at 0 <= fraction < 1 behind `sample`.
  void Weights(double fraction, float* weights) const {
    const double place = fraction * kPhases;
    const int phase = static_cast<int>(place) < kPhases ? static_cast<int>(place) : kPhases - 1;
    const Four blend = static_cast<float>(place - phase) - Four{};
    const float* row = &mRows[static_cast<size_t>(phase * kTaps)];
#pragma GCC unroll 16
    for (int tap = 0; tap < kTaps; tap += 4) {
      const Four now = Load(row + tap), next = Load(row + tap + kTaps);
      const Four weight = now + (next - now) * blend;
      __builtin_memcpy(weights + tap, &weight, sizeof weight);
    }
  }
  // What the weights make of the samples from sample - kReach + 1 on.
  static float Sum(const float* samples, const float* weights) {
    Four sum{};
#pragma GCC unroll 16
    for (int tap = 0; tap < kTaps; tap += 4) sum += Load(samples + tap) * Load(weights + tap);
    return (sum[0] + sum[1]) + (sum[2] + sum[3]);
  }

 private:
  typedef float Four __attribute__((vector_size(16)));
  static Four Load(const float* from) {
    Four four;
    __builtin_memcpy(&four, from, sizeof four);
    return four;
  }

  static constexpr int kPhases = 512;
  std::vector<float> mRows;
};

// For sounds that are played: clean up to 12 kHz at their own pitch, and samples that are hit come out as
// they are.
using SampleSinc = SincTable<8>;
const SampleSinc& GetSampleSinc();
