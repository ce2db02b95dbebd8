#pragma once

#include <string_view>

#include "blocks/waves/curve.h"
#include "support/dsp/filter.h"

namespace blocks {

// A block's filter as its knobs set it.
struct FilterKnobs {
  FilterType type = FilterType::kOff;
  FilterStyle style = FilterStyle::kLadder;
  double cutoff = 20000, resonance = 0;  // Hz, 0 to 1
  double sampleRate = 44100;
  int oversampling = 1;
  // The oscillator itself leaves out what the steep filter would take away (see WaveFilter).
  bool inWave = false;

  bool operator==(const FilterKnobs&) const = default;
};

// How much of each frequency the filter lets through. Working it out takes a part of a frame, so it is kept
// until a knob moves.
class FilterCurve {
 public:
  static constexpr double kLowest = -72;  // dB that are shown
  struct Level {
    double hertz;
    float decibels;  // from -120 on
  };
  const std::vector<Level>& Levels(const FilterKnobs& knobs);
  // The whole picture.
  void Draw(Painter& g, const IRECT& box, const FilterKnobs& knobs, std::string_view title, IColor color);

 private:
  FilterKnobs mKnobs;
  std::vector<Level> mLevels;
};

}  // namespace blocks
