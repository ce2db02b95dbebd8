#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>

// Compares a wave from one frame on with the same wave at other places, many places at once: whoever bends
// time cuts sounds into grains, and lets each begin where it goes on like the one that sounds. Only whole
// frames are compared, so that what lies between them is the same at all places.
//
// A Wave has `left` and `right` (null for mono), Frame(channel, frame) for any frame, and IsPlain(first,
// end), which tells whether these frames can be read as they lie in the channels.
template <int kPoints, class Wave>
class WaveMatcher {
 public:
  static constexpr int kLongest = 8192;  // frames from the first point to the last

  struct Place {
    int64_t frame = 0;
    double likeness = 0;  // 1: the same wave, 0: nothing in common
  };

  // The points lie a stride apart. Without spread, only places a stride apart are looked at. Spread unevenly,
  // the points tell every frame from the next, even for waves whose period fits the stride.
  WaveMatcher(const Wave& wave, int64_t reference, int stride, int spread)
      : mWave(wave), mStep(spread == 0 ? stride : 1) {
    for (int i = 0; i < kPoints; ++i) mOffsets[i] = spread == 0 ? i : i * stride + i * spread % stride;
    for (int c = 0; c < (wave.right ? 2 : 1); ++c) {
      for (int i = 0; i < kPoints; ++i) {
        const int64_t frame = reference + int64_t{mOffsets[i]} * mStep;
        const float value = mReference[c][i] = wave.Frame(c == 0 ? wave.left : wave.right, frame);
        mEnergy += value * value;
      }
    }
  }

  // The most alike place from low to high. The bias speaks against a place.
  template <class Bias>
  Place Best(int64_t low, int64_t high, Bias bias) const {
    Place best{low};
    double bestScore = -10;
    for (int64_t first = low; first <= high; first += kPlaces * mStep) {
      const Values likeness = LikenessFrom(first);
      for (int k = 0; k < kPlaces && first + k * mStep <= high; ++k) {
        const double score = likeness[k] - bias(first + k * mStep);
        if (score <= bestScore) continue;
        bestScore = score;
        best = {first + k * mStep, likeness[k]};
      }
    }
    return best;
  }

  // How much later than at a place the wave is most alike, as a part of a frame: near there, waves resemble
  // each other as cosines do.
  double Between(int64_t frame) const {
    const Values likeness = LikenessFrom(frame - 1);
    const double before = likeness[0], here = likeness[1], after = likeness[2];
    const double cosine = here > 0 ? (before + after) / (2 * here) : 1;
    if (!(cosine > -1 && cosine < 1)) return 0;
    const double angle = std::acos(cosine);
    return std::clamp(std::atan((after - before) / (2 * here * std::sin(angle))) / angle, -0.5, 0.5);
  }

 private:
  static constexpr int kPlaces = 16;  // compared at once
  using Values = std::array<float, kPlaces>;
  using Points = std::array<float, kPoints>;
  typedef float Four __attribute__((vector_size(16)));

  Values LikenessFrom(int64_t first) const {
    Values product{}, energy{}, likeness{};
    Compare(mWave.left, mReference[0], first, product, energy);
    if (mWave.right) Compare(mWave.right, mReference[1], first, product, energy);
    for (int k = 0; k < kPlaces; ++k) {
      const bool sounds = energy[k] > 1e-12f && mEnergy > 1e-12f;
      if (sounds) likeness[k] = product[k] / std::sqrt(energy[k] * mEnergy);
    }
    return likeness;
  }

  // Adds up what kPlaces places in a row have in common with the reference, and their own energy.
  void Compare(const float* channel, const Points& reference, int64_t first, Values& product,
               Values& energy) const {
    std::array<float, kLongest + kPlaces> copy;
    const float* wave = copy.data();
    const int count = mOffsets.back() + kPlaces;
    if (!mWave.IsPlain(first, first + int64_t{count - 1} * mStep + 1))
      for (int i = 0; i < count; ++i) copy[i] = mWave.Frame(channel, first + int64_t{i} * mStep);
    else if (mStep > 1)
      for (int i = 0; i < count; ++i) copy[i] = channel[first + int64_t{i} * mStep];
    else
      wave = channel + first;

    Four products[kPlaces / 4] = {}, energies[kPlaces / 4] = {};
    for (int i = 0; i < kPoints; ++i) {
      const float* values = wave + mOffsets[i];
      for (int k = 0; k < kPlaces / 4; ++k) {
        Four four;
        std::memcpy(&four, values + 4 * k, sizeof four);
        products[k] += four * reference[i];
        energies[k] += four * four;
      }
    }
    for (int k = 0; k < kPlaces; ++k) {
      product[k] += products[k / 4][k % 4];
      energy[k] += energies[k / 4][k % 4];
    }
  }

  const Wave& mWave;
  int mStep;                          // frames from one place to the next
  std::array<int, kPoints> mOffsets;  // of the points, in steps
  std::array<Points, 2> mReference{};
  float mEnergy = 0;
};
