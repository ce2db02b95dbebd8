#pragma once

#include "blocks/services/block_services.h"
#include "controls/control.h"

namespace blocks {

using namespace controls;

// How loud a block is: a bar for each channel, from -60 to 3 dB, with a line at 0.
class LevelMeterControl final : public Control {
 public:
  LevelMeterControl(Host& host, const BlockServices& blocks, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

  static float Share(float level);  // of the bar that is lit

 private:
  const BlockServices& mBlocks;
  int mBlock;
  std::array<float, 2> mShown{};
};

}  // namespace blocks
