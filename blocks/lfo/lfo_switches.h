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

}  // namespace blocks
