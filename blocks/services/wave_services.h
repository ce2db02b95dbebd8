#pragma once

#include <string>
#include <vector>

#include "instrument/synth/block_sample.h"
#include "instrument/synth/waves/custom_waveform.h"

namespace blocks {

// A curve that is seen in place of the wave, and the parameter whose knob called for it.
struct ShownCurve {
  enum Kind { kNone, kAmpEnvelope, kFilterEnvelope, kFilter };
  Kind kind = kNone;
  int param = -1;  // the block's own number

  bool operator==(const ShownCurve&) const = default;
};

// The blocks' waves, and the curves in their displays. [UI thread]
class WaveServices {
 public:
  virtual ~WaveServices() = default;

  virtual CustomWaveform DrawnWave(int block) const = 0;
  virtual const std::vector<CustomWaveform::Point>& DrawnPoints(int block) const = 0;  // of that wave
  virtual const BlockSample& Sample(int block) const = 0;
  // Where the sounding notes are in the sample, as shares of its playing time.
  virtual std::vector<float> PlayPlaces(int block) const = 0;
  virtual ShownCurve Curve(int block) const = 0;
  virtual void EndCurve(int block) = 0;
  // "D: 100.0 ms". Stages: 1 attack, 2 decay, 3 sustain, 4 release.
  virtual std::string StageText(int stage, double value) const = 0;
  virtual int FilterOversampling() const = 0;
  virtual bool IsFed(int block) const = 0;  // another block shapes its wave
};

}  // namespace blocks
