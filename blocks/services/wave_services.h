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

// For which wave a card is opened.
constexpr int WaveSubject(int block, int wave) {
  return block * 5 + wave;
}

// The blocks' waves, and the curves in their displays. [UI thread]
class WaveServices {
 public:
  virtual ~WaveServices() = default;

  // Waves count from 0 to 3 for the LFOs, then comes the oscillator's.
  static constexpr int kOscillator = 4;
  virtual CustomWaveform DrawnWave(int block, int wave) const = 0;
  virtual const std::vector<CustomWaveform::Point>& DrawnPoints(int block, int wave) const = 0;
  virtual bool IsMirrored(int block, int wave) const = 0;
  virtual void Mirror(int block, int wave) = 0;  // as one undo step, like all changes
  // A stroke is one undo step, however many waves it brings.
  virtual void BeginDrawing() = 0;
  virtual void DrawWave(int block, int wave, const std::vector<CustomWaveform::Point>& points) = 0;
  virtual void EndDrawing() = 0;
  virtual bool BeginsAtRandom(int block, int lfo) const = 0;
  virtual void BeginAtRandom(int block, int lfo, bool on) = 0;
  virtual const BlockSample& Sample(int block) const = 0;
  // Where the sounding notes are in the sample, as shares of its playing time.
  virtual std::vector<float> PlayPlaces(int block) const = 0;
  // Where in its wave an LFO is, 0 to 1; -1 while it rests.
  virtual double LfoPhase(int block, int lfo) const { return -1; }
  virtual ShownCurve Curve(int block, int wave) const = 0;  // in the display of this wave
  virtual void EndCurve(int block, int wave) = 0;
  virtual int FilterOversampling() const = 0;
  virtual bool IsFed(int block) const = 0;  // another block shapes its wave
};

}  // namespace blocks
