#pragma once

#include <string>
#include <vector>

#include "blocks/parts/block_control.h"
#include "blocks/services/wave_services.h"
#include "blocks/waves/sample_marks.h"

namespace blocks {

// The screen of a block: one cycle of its wave, or its sample.
class WaveDisplay final : public BlockControl {
 public:
  WaveDisplay(Host& host, const WaveServices& waves, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  // All that the picture depends on.
  struct Shown {
    int wave = 0;
    double pulseWidth = 0.5;
    std::vector<CustomWaveform::Point> drawn;
    bool reversed = false;
    const void* sample = nullptr;
    std::string path;
    bool missing = false, dropping = false;
    SampleMarks marks;  // the name makes room for them

    bool operator==(const Shown&) const = default;
  };
  Shown Now() const;
  std::string Name() const;
  void PaintWave(IGraphics& g, const IRECT& area) const;
  void PaintSample(IGraphics& g, const IRECT& area) const;

  const WaveServices& mWaves;
  Shown mShown;
};

// Where the sounding notes are in the sample. They move all the time; what lies below needn't be painted
// again.
class PlayLines final : public BlockControl {
 public:
  PlayLines(Host& host, const WaveServices& waves, const IRECT& box, int block);
  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;

 private:
  const WaveServices& mWaves;
  std::vector<int> mLines;  // in pixels
};

}  // namespace blocks
