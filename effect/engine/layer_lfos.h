#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "instrument/numbers/blocks.h"
#include "instrument/synth/lfo_params.h"

namespace velmora_fx {

// The LFOs of the eight layers, for what follows them beyond their own layer: macros and effects. Only those
// that are followed run. [audio thread]
class LayerLfos {
 public:
  using Outputs = std::array<std::array<double, 4>, kNumBlocks>;
  static constexpr int kMostFrames = kPieceFrames;

  void Reset(double sampleRate);
  // False when the layer's parameter (BlockParam) is none of an LFO's.
  bool SetParam(int layer, int param, double value) { return SetLfoParam(mSettings[layer], param, value); }
  // The drawn waves: tables of 2049 values.
  using Waves = std::array<std::array<std::shared_ptr<const std::vector<double>>, 4>, kNumBlocks>;
  void SwapWaves(Waves& waves);
  void Follow(const std::array<uint32_t, kNumBlocks>& lfos) { mFollowed = lfos; }  // one bit for each
  bool AnyRuns() const;

  void BeginNote(int layer);  // those that follow notes start over

  void Process(const SongClock& clock, int frames);
  const Outputs& Now() const { return mOutputs; }

 private:
  std::array<std::array<LfoSettings, 4>, kNumBlocks> mSettings;
  std::array<std::array<SynthLFO, 4>, kNumBlocks> mLfos;
  std::array<uint32_t, kNumBlocks> mFollowed{};
  Waves mWaves;
  Outputs mOutputs{};
  uint32_t mNotes = 0;
};

}  // namespace velmora_fx
