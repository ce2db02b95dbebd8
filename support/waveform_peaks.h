#pragma once

#include <array>
#include <cstdint>
#include <vector>

// Lowest and highest values of any stretch of a long sample, fast enough to draw it on every frame.
// Build once, before the sample is shared. Afterwards only the UI thread may ask for envelopes: the last two
// are kept, and that memory has no lock. Range may be called from any thread.
class WaveformPeaks {
 public:
  struct Peak {
    float minimum;
    float maximum;
  };
  // One value per column.
  struct Envelope {
    int32_t width = 0;
    int32_t subSteps = 1;
    double start = 0;
    double end = 1;
    double warp = 0.5;
    bool reversed = false;
    std::vector<float> minima;
    std::vector<float> maxima;
  };

  void Build(const std::vector<float>& samples);

  // Of samples first to end - 1, limited to those that exist; 0 and 0 when there are none.
  void Range(const std::vector<float>& samples, int first, int end, float& minimum, float& maximum) const;

  // The part from start to end (0 to 1) as `width` columns, each the mean of its sub-steps. Samples before
  // the warp point (0.05 to 0.95) fill the first half of the view. The result stays valid until the next
  // Build or until two other envelopes were asked for.
  const Envelope& GetEnvelope(const std::vector<float>& samples, int width, double start, double end,
                              double warp, bool reversed, int subSteps) const;

 private:
  Peak Query(const std::vector<float>& samples, int64_t first, int64_t end) const;
  void Compute(const std::vector<float>& samples, Envelope& envelope) const;

  int64_t mSampleCount = 0;
  int64_t mLeafCount = 0;
  std::vector<Peak> mTree;  // 1 is the root, the children of k are 2k and 2k + 1
  mutable std::array<Envelope, 2> mCache;
  mutable uint64_t mNextEntry = 0;
};
