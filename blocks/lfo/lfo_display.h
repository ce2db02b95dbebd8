#pragma once

#include <vector>

#include "blocks/parts/block_control.h"
#include "blocks/services/services.h"

namespace blocks {

// What an LFO draws into the next two seconds, or beats.
class LfoDisplay final : public BlockControl {
 public:
  LfoDisplay(const Services& services, const IRECT& box, int block, int lfo);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  // All that the picture depends on.
  struct Shown {
    int wave = 0;
    double cycles = 1, gain = 1, start = 0;
    bool holds = false, mirrored = false;
    std::vector<CustomWaveform::Point> drawn;

    bool operator==(const Shown&) const = default;
  };
  Shown Now() const;
  double Cycles() const;
  double Knob(BlockParam::LfoId id) const { return ParamValue(BlockParam::Lfo(mLfo, id)); }

  const WaveServices& mWaves;
  const int mLfo;
  Shown mShown;
};

// How far the LFO is out now: a line that moves over the kept picture.
class LfoPlayLine final : public BlockControl {
 public:
  LfoPlayLine(const Services& services, const IRECT& box, int block, int lfo);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  const LinkSource mLfo;
  int mPlace = 0;  // in pixels, above the middle
};

}  // namespace blocks
