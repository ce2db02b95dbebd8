/*
 * Makes up to five versions of a sample, each without the top octave of the one before, by a
 * symmetric half-band filter. Longer sounds lose half their frames each time; short ones, taken as
 * a single cycle, keep their length and are filtered as a ring. MakeOctaves chooses between the
 * two ways and feeds each result into the next round.
 */
#include "support/sample_octaves.h"

#include <algorithm>

#include "support/dsp/half_band.h"

namespace {

constexpr int kMostOctaves = 5, kPairs = 18, kShortest = 64;
constexpr size_t kSingleCycles = 2048;  // frames; what is so short is looped as a whole
constexpr size_t kLongest = size_t{1} << 25;

using Weights = std::array<float, kPairs>;

// The filter has weights at the centre and at odd distances, 1 to 35, and is worked out just for
// the frames that stay. Near the ends the first or last frame is repeated. An empty channel gives
// an empty one.
std::vector<float> HalfAsLong(const std::vector<float>& s, const Weights& weights) {
  const auto count = static_cast<std::ptrdiff_t>(s.size());
  // Rounded up, as frame 0 is kept: of 5 frames, 0, 2 and 4 remain.
  std::vector<float> half((s.size() + 1) / 2);
  constexpr std::ptrdiff_t kReach = 2 * kPairs;
  for (std::ptrdiff_t i = 0; i < count; i += 2) {
    float sum = 0.5f * s[i];
    if (i >= kReach && i + kReach < count) {
      for (int k = 0; k < kPairs; ++k) sum += weights[k] * (s[i - 2 * k - 1] + s[i + 2 * k + 1]);
    } else {
      for (int k = 0; k < kPairs; ++k) {
        sum += weights[k] * (s[std::max<std::ptrdiff_t>(i - 2 * k - 1, 0)] +
                             s[std::min<std::ptrdiff_t>(i + 2 * k + 1, count - 1)]);
      }
    }
    half[i / 2] = sum;
  }
  return half;
}

// The end goes on at the beginning. `spread` is the distance of the frames that the filter sees.
std::vector<float> Rounder(const std::vector<float>& s, const Weights& weights, int spread) {
  const int count = static_cast<int>(s.size());
  std::vector<float> round(s.size());
  for (int i = 0; i < count; ++i) {
    float sum = 0.5f * s[i];
    for (int k = 0; k < kPairs; ++k) {
      // Brought below `count` first, so that the index under it can't go negative: 35 * 16 = 560
      // in a cycle of 100 becomes 60.
      const int away = (2 * k + 1) * spread % count;
      sum += weights[k] * (s[(i + count - away) % count] + s[(i + away) % count]);
    }
    round[i] = sum;
  }
  return round;
}

}  // namespace

std::vector<SampleOctave> MakeOctaves(const SampleBuffer& sample) {
  static const Weights weights = HalfBandWeights<kPairs>(9);
  std::vector<SampleOctave> octaves;
  if (sample.left.size() < 2 || sample.left.size() > kLongest) return octaves;
  const bool isCycle = sample.left.size() <= kSingleCycles;
  const std::vector<float>*left = &sample.left, *right = &sample.right;
  // Needed, not just faster: `left` and `right` point into the elements, which would move if the
  // vector grew.
  octaves.reserve(kMostOctaves);
  // A cycle gets all five. Others stop at 64 frames or fewer: 1000 gives 500, 250, 125 and 63.
  while (octaves.size() < kMostOctaves && (isCycle || left->size() > kShortest)) {
    const int level = static_cast<int>(octaves.size());
    const auto next = [&](const std::vector<float>& s) {
      // A cycle isn't shortened, so the filter is spread instead: 1, 2, 4, 8, 16 frames apart,
      // each an octave lower.
      return isCycle ? Rounder(s, weights, 1 << level) : HalfAsLong(s, weights);
    };
    octaves.push_back({next(*left), next(*right), isCycle ? 0 : level + 1});
    left = &octaves.back().left;
    right = &octaves.back().right;
  }
  return octaves;
}
