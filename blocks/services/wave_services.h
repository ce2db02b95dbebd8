#pragma once

#include <string>
#include <vector>

#include "instrument/core/state/sample_library.h"
#include "instrument/synth/block_sample.h"
#include "instrument/synth/custom_waveform.h"

namespace editor {

// A curve that is seen in place of the wave, and the parameter whose knob called for it.
struct ShownCurve {
  enum Kind { kNone, kAmpEnvelope, kFilterEnvelope, kFilter };
  Kind kind = kNone;
  int param = -1;  // the block's own number

  bool operator==(const ShownCurve&) const = default;
};

// The blocks' waves and samples, and the curves in their displays. [UI thread]
class WaveServices {
 public:
  virtual ~WaveServices() = default;

  // --- What displays show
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

  // --- Samples to choose from. Files are read in the background.
  virtual SampleLibrary Samples() const = 0;
  // While a menu is open its samples can be tried: the newest one sounds as soon as it is read.
  virtual void BeginTrial(int block) = 0;
  virtual void TrySample(const std::string& path) = 0;
  virtual void PutSampleBack() = 0;  // that from before the trial
  virtual void EndTrial() = 0;       // with that one
  // Ends the trial too. True when the sample sounds already. Otherwise it comes later, as an edit of its own.
  virtual bool TakeSample(int block, const std::string& path) = 0;
  virtual void ForgetChoice(int block) = 0;  // one that is still to come

  // --- Their files. Whatever fails is told to the user.
  virtual void ImportSample(int block, const std::string& path) = 0;  // from anywhere
  virtual void ExportSample(const std::string& path) = 0;
  virtual void ExportAllSamples() = 0;
  virtual void DeleteSamples(const std::vector<std::string>& paths) = 0;
};

}  // namespace editor
