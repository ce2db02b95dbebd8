#pragma once

#include <array>
#include <vector>

#include "framework/graphics/geometry.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/block_routes.h"

namespace editor {

using iplug::igraphics::IRECT;

// Where everything of the oscillators lies on the routing card. Picture, hand, hints and tests ask here.

// --- One block's card: folded to a summary, or with all that can be turned

struct OscCard {
  int block = 0;
  int parent = -1;  // the block above it, which it feeds
  bool isOpen = false;
  IRECT box;

  IRECT Header() const { return box.FromTop(26); }
  IRECT Badge() const { return {box.R - 24, box.T, box.R, box.T + 26}; }  // folds and unfolds
  IRECT Lamp() const { return IRECT::Around(box.L + 11, box.T + 13, 18, 18); }
  IRECT Body() const { return {box.L + 3, box.T + 29, box.R - 3, box.B - 3}; }
  IRECT Row(int row) const {  // of an open card
    const float top = box.T + 31 + 26 * static_cast<float>(row);
    return {box.L + 6, top, box.R - 6, top + 23};
  }
};

// --- What a card can turn
struct OscSlider {
  int param;
  const char* name;
  const char* unit;
  bool bothWays;  // its bar grows from the middle
};
inline constexpr OscSlider kOscSliders[] = {{BlockParam::kTune, "TUNE", "st", true},
                                            {BlockParam::kOctave, "OCT", "oct", true},
                                            {BlockParam::kFine, "FINE", "ct", true},
                                            {BlockParam::kVolume, "VOL", "%", false}};
// Rows of an open card: the wave, four sliders, and four ways to shape others, each with its gain.
inline constexpr int kWaveRow = 0, kSliderRows = 1, kModulationRows = 5;

// --- The trees

struct OscTarget {
  enum Kind { kNothing, kCard, kBadge, kLamp, kWave, kSlider, kModulation, kGain, kSwap };
  Kind kind = kNothing;
  int card = -1;  // its place in the list; of a swap button the modulator's
  int index = 0;  // the slider, or the way to shape others
  IRECT box;

  bool operator==(const OscTarget&) const = default;
};

struct OscPlaces {
  struct Line {
    float x1, y1, x2, y2;
    bool toCarrier;
  };
  struct Swap {
    int card;  // of the modulator; its parent is the carrier
    IRECT box;
  };
  std::vector<OscCard> cards;
  std::vector<Line> lines;
  std::vector<Swap> swaps;
  float width = 0, height = 0;

  OscTarget At(float x, float y) const;
  int CardAt(float x, float y) const;  // -1: none
};

// All trees side by side. `open` has a bit for each unfolded block.
OscPlaces PlaceOscillators(const BlockRoutings& routes, uint32_t open, float x, float y);

}  // namespace editor
