/*
 * Makes the layers only when a first note asks for them, and keeps the MIDI messages that come
 * before the engine can take notes. ProcessMidiMsg queues them and sets mWantsLayers, MakeLayers
 * builds the layers away from the audio thread and hands them over through Change, and PlayWaiting
 * sends the queue to the engine. Links and waves follow the same way.
 */
#include "effect/velmora_fx.h"

using iplug::IMidiMsg;

namespace velmora_fx {

// [audio thread]
void VelmoraFX::ProcessMidiMsg(const IMidiMsg& msg) {
  if (mEngine.Notes()) return mEngine.ProcessMidiMsg(msg);
  // Only a note-on opens the queue. After it everything is kept, so that a note's end stays behind
  // its start.
  if (mWaiting.empty() && !msg.IsNoteOn()) return;
  if (mWaiting.size() == kMostWaiting) mWaiting.clear();  // better none than one that hangs
  mWaiting.push_back(msg);
  mWantsLayers = true;
}

// [not the audio thread, without the state's lock]
void VelmoraFX::MakeLayers() {
  if (!mWantsLayers || mLayers) return;
  const std::lock_guard lock(mStateMutex);
  auto layers = std::make_unique<Layers>();
  layers->Reset(SampleRate());
  // Kept before the unique_ptr moves into the change: SendLayerLinks and SendLayerWaves do nothing
  // while mLayers is null.
  mLayers = layers.get();
  Change([this, layers = std::move(layers)]() mutable { mEngine.TakeLayers(layers); });
  SendLayerLinks();
  SendLayerWaves();
  mChanged.MarkAll();  // they know no value yet
}

void VelmoraFX::PlayWaiting() {
  for (IMidiMsg& msg : mWaiting) {
    // The offset belonged to a buffer that has passed, so the message now comes at the first
    // frame.
    msg.mOffset = 0;
    mEngine.ProcessMidiMsg(msg);
  }
  mWaiting.clear();
}

// [with the state's lock]
void VelmoraFX::SendLayerLinks() {
  if (!mLayers) return;
  Layers::Links links;
  for (int l = 0; l < kNumBlocks; ++l) links.layers[static_cast<size_t>(l)] = ModulationOf(mLinks, l);
  for (const Link& link : mLinks.ToGlobals()) {
    if (link.param >= kFirstFXParam || link.source.kind == LinkSource::kArp) continue;
    links.masters.push_back(link);
    // One bit for each LFO of the source's layer: index 2 sets the value 4.
    if (link.source.kind == LinkSource::kLfo)
      links.lfos[static_cast<size_t>(link.source.block)] |= 1u << link.source.index;
  }
  Change([this, links = std::move(links)]() mutable { mLayers->SwapLinks(links); });
}

// Only those that are new: an oscillator's takes a while to be worked out.
void VelmoraFX::SendLayerWaves() {
  constexpr int kOscillator = 0;
  for (size_t l = 0; mLayers && l < mLayerWaves.size(); ++l) {
    for (size_t w = 0; w < mLayerWaves[l].size(); ++w) {
      const CustomWaveform::Table& table = mState.layers[l].waves[w].table;
      // Comparing pointers is enough, as a finished table never changes and a new drawing gets a
      // new one.
      if (!table || mLayerWaves[l][w] == table) continue;
      mLayerWaves[l][w] = table;
      const int layer = static_cast<int>(l);
      const int wave = w == kOscillator ? VelmoraDSP<double>::kOscillatorWave : static_cast<int>(w) - 1;
      Change([this, layer, wave, drawn = mLayers->KeepWave(layer, wave, *table)] {
        mLayers->PutWave(layer, wave, drawn);
      });
    }
  }
}

}  // namespace velmora_fx
