#pragma once

#include <memory>
#include <vector>

#include "instrument/synth/piece.h"
#include "instrument/synth/velmora_dsp.h"

// The eight oscillator blocks with the routes between them. Knows nothing of the rest of the instrument: the
// audio callback and the tests drive it alike.
class SynthEngine {
 public:
  static constexpr int kBlocks = kNumSynthBlocks;
  static constexpr int kMaxFrames = 1024;

  SynthEngine();

  VelmoraDSP<double>& Block(int block) { return mBlocks[block]; }
  const VelmoraDSP<double>& Block(int block) const { return mBlocks[block]; }

  void Reset(double sampleRate, int blockSize);

  // [audio thread] Renders all blocks; at most kMaxFrames. The transport is that of the first frame.
  void Process(const Transport& transport, int frames);
  // What a block played, until the next call. Channel 0 is left.
  const float* Output(int block, int channel) const { return mOutputs[2 * block + channel].data(); }

 private:
  std::unique_ptr<VelmoraDSP<double>[]> mBlocks;
  std::vector<std::vector<float>> mOutputs;
  double mSampleRate = 44100;
  int64_t mPosition = 0;  // frames rendered since the last reset
};
