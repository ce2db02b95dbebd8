#include "instrument/synth/synth_engine.h"

#include <algorithm>

#include "instrument/synth/block_core.h"

SynthEngine::SynthEngine()
    : mBlocks(std::make_unique<VelmoraDSP<double>[]>(kBlocks)),
      mOutputs(2 * kBlocks, std::vector<float>(kMaxFrames)) {
  for (int b = 0; b < kBlocks; ++b) mBlocks[b].mCore->state.index = b;
}

void SynthEngine::Reset(double sampleRate, int blockSize) {
  if (sampleRate > 0) mSampleRate = sampleRate;
  for (int b = 0; b < kBlocks; ++b) mBlocks[b].Reset(mSampleRate, blockSize);
  mPosition = 0;
}

void SynthEngine::Process(const Transport& transport, int frames) {
  for (int b = 0; b < kBlocks; ++b) {
    const VelmoraDSP<double>& block = mBlocks[b];
    block.mCore->wheels = {block.mPitchBendValue, block.mModWheelValue, block.mBreathValue};
  }
  for (auto& output : mOutputs) std::fill_n(output.begin(), frames, 0.f);
  for (int first = 0; first < frames;) {
    const int toGrid = kPieceFrames - static_cast<int>(mPosition % kPieceFrames);
    const int n = std::min(toGrid, frames - first);
    Transport now = transport;
    now.beat += first / mSampleRate * transport.BeatsPerSecond();
    for (int b = 0; b < kBlocks; ++b) {
      mBlocks[b].mCore->Render(now, n, &mOutputs[2 * b][first], &mOutputs[2 * b + 1][first]);
    }
    first += n;
    mPosition += n;
  }
}
