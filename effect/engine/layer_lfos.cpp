/*
 * Runs the LFOs that are followed from outside their layer and keeps their latest outputs for Now.
 * Follow sets a bit mask for each layer; an LFO without its bit isn't processed.
 */
#include "effect/engine/layer_lfos.h"

#include <algorithm>

#include "instrument/numbers/blocks.h"

namespace velmora_fx {

void LayerLfos::Reset(double sampleRate) {
  for (auto& layer : mLfos) layer.fill(SynthLFO(sampleRate));
  mOutputs = {};
}

bool LayerLfos::AnyRuns() const {
  return std::any_of(mFollowed.begin(), mFollowed.end(), [](uint32_t lfos) { return lfos != 0; });
}

void LayerLfos::SwapWaves(Waves& waves) {
  mWaves.swap(waves);
  // The settings hold bare pointers into the tables, so they are renewed before the caller can
  // free the old ones.
  for (int l = 0; l < kNumBlocks; ++l)
    for (int q = 0; q < 4; ++q) mSettings[l][q].custom = mWaves[l][q] ? mWaves[l][q]->data() : nullptr;
}

void LayerLfos::BeginNote(int layer) {
  for (size_t q = 0; q < 4; ++q) {
    SynthLFO& lfo = mLfos[static_cast<size_t>(layer)][q];
    // The top bit keeps the note's number from ever being zero.
    lfo.Trigger(mSettings[static_cast<size_t>(layer)][q], lfo.Phase(), lfo.Cycle(), ++mNotes | 1u << 31);
  }
}

void LayerLfos::Process(const SongClock& clock, int frames) {
  Row row;
  for (int l = 0; l < kNumBlocks; ++l) {
    for (int q = 0; mFollowed[l] != 0 && q < 4; ++q) {
      const bool runs = mFollowed[l] >> q & 1;
      mOutputs[l][q] = runs ? mLfos[l][q].Process(mSettings[l][q], {}, clock, row, frames).value : 0;
    }
  }
}

}  // namespace velmora_fx
