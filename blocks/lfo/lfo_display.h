#pragma once

#include <vector>

#include "blocks/parts/block_control.h"
#include "blocks/services/services.h"
#include "instrument/numbers/block_params.h"

namespace blocks {

// One that looks at the next two seconds of an LFO, or beats.
class LfoView : public BlockControl {
 public:
  LfoView(const Services& services, const IRECT& box, int block, int lfo)
      : BlockControl(services.host, box, block), mWaves(services.waves), mLfo(lfo) {
    SetIgnoreMouse(true);
  }

 protected:
  double Cycles() const;  // in that time
  double Start() const { return ParamValue(BlockParam::kLfoStartPhase + mLfo) / 360; }
  bool Holds() const { return ParamValue(BlockParam::kLfoHold + mLfo) >= 0.5; }  // after a single cycle
  double Knob(BlockParam::LfoId id) const { return ParamValue(BlockParam::Lfo(mLfo, id)); }

  const WaveServices& mWaves;
  const int mLfo;
};

// What it draws into them.
class LfoDisplay final : public LfoView {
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
  Shown mShown;
};

// Where the LFO is now: a line that runs over the kept picture, with a point on the wave.
class LfoPlayLine final : public LfoView {
 public:
  using LfoView::LfoView;
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  struct Place {  // in pixels: from the left, -1 for none, and above the middle
    int x = -1, y = 0;
    bool operator==(const Place&) const = default;
  };
  double Way();

  Place mPlace;
  double mPhase = 0;
  int mCycle = 0;  // which of those in sight it runs through
};

}  // namespace blocks
