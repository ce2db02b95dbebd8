#pragma once

#include "blocks/services/services.h"
#include "controls/toggle.h"

namespace blocks {

using namespace controls;

// "Hz" or "Sync": what the rate counts in. Its lamp blinks with the LFO.
class LfoSyncSwitch final : public ToggleControl {
 public:
  LfoSyncSwitch(const Services& services, const IRECT& box, int block, int lfo);
  bool IsDirty() override;

 private:
  const LinkSource mLfo;
};

// Whether notes begin the LFO anew: never, always, or each its own ("P.Rate").
class LFORetrigToggleButton final : public ToggleControl {
 public:
  LFORetrigToggleButton(const Services& services, const IRECT& box, int block, int lfo);
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Paint(IGraphics& g, const IRECT& box) override;
};

}  // namespace blocks
