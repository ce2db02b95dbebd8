/*
 * Copies parts of one layer to another: parameters, and the drawn waves that belong to them. Each
 * public copy first checks its places and returns without a change if they don't fit; then it
 * copies values with CopyValues and waves with CopyWave, and calls TellCopied once at the end.
 * Parameters are copied as runs of neighbours, so the order of their numbers matters here.
 */
#include "effect/velmora_fx.h"

namespace velmora_fx {
namespace {

using P = BlockParam;

constexpr int kOscillatorWave = 0;  // of a layer's waves; those of its LFOs follow
constexpr int kLfos = 4;

bool AreTwoLayers(int from, int to) {
  return from != to && from >= 0 && from < kNumBlocks && to >= 0 && to < kNumBlocks;
}

}  // namespace

// One edit for the host. The parameters lie side by side, from `fromParam` on and from `toParam` on.
void VelmoraFX::CopyValues(int from, int fromParam, int to, int toParam, int count) {
  for (int i = 0; i < count; ++i) {
    // NumberOf turns a layer and a parameter within it into the plug-in's own number, so the same
    // offsets serve any pair of layers.
    const int target = kVelmoraFXParams.NumberOf(to, toParam + i);
    iplug::IParam& param = *GetParam(target);
    param.Set(GetParam(kVelmoraFXParams.NumberOf(from, fromParam + i))->Value());
    OnParamChange(target);
    SendParameterValueFromDelegate(target, param.GetNormalized(), true);
  }
}

void VelmoraFX::CopyWave(int from, int fromWave, int to, int toWave) {
  // Held for the wave and SendWaves only: TellCopied runs after it is released.
  const std::lock_guard lock(mStateMutex);
  mState.layers[static_cast<size_t>(to)].waves[static_cast<size_t>(toWave)] =
      mState.layers[static_cast<size_t>(from)].waves[static_cast<size_t>(fromWave)];
  SendWaves();
  ++mEdition;
}

void VelmoraFX::TellCopied() {
  mIsUnsaved = true;
  Project().ValuesChanged();
  Project().StateChanged();
}

void VelmoraFX::CopyOSCParams(int from, int to) {
  if (!AreTwoLayers(from, to)) return;
  // The count reaches exactly to kLegato only while kVolume is number 0.
  CopyValues(from, P::kVolume, to, P::kVolume, P::kLegato + 1);
  CopyValues(from, P::kKeyTracking, to, P::kKeyTracking, 1);
  CopyValues(from, P::kSmartGlide, to, P::kSmartGlide, 3);
  CopyWave(from, kOscillatorWave, to, kOscillatorWave);
  TellCopied();
}

void VelmoraFX::CopyVCFParams(int from, int to) {
  if (!AreTwoLayers(from, to)) return;
  CopyValues(from, P::kFilterType, to, P::kFilterType, P::kFilterRelease - P::kFilterType + 1);
  TellCopied();
}

void VelmoraFX::CopyARPParams(int from, int to) {
  if (!AreTwoLayers(from, to)) return;
  // Without + 1, so kFXOn itself is not copied.
  CopyValues(from, P::kArpOn, to, P::kArpOn, P::kFXOn - P::kArpOn);
  TellCopied();
}

void VelmoraFX::CopyMIDIParams(int from, int to) {
  if (!AreTwoLayers(from, to)) return;
  CopyValues(from, P::kMidiMap, to, P::kMidiMap, 1);
  CopyValues(from, P::kNoteTuning, to, P::kNoteTuning, 12);
  TellCopied();
}

void VelmoraFX::CopyLFOParams(int fromLayer, int fromLfo, int toLayer, int toLfo) {
  // A negative fromLfo stands for all LFOs. Then each keeps its number, and toLfo has no effect on
  // where they go.
  const bool all = fromLfo < 0;
  const bool isPlace =
      all ? AreTwoLayers(fromLayer, toLayer)
          : fromLfo < kLfos && (AreTwoLayers(fromLayer, toLayer) ||
                                (fromLayer == toLayer && fromLayer >= 0 && fromLayer < kNumBlocks));
  if (!isPlace) return;
  // A toLfo out of range means the same number as the source: LFO 2 with toLfo -1 goes to LFO 2 of
  // the other layer. Within one layer that would be a copy onto itself, which the next line ends.
  if (toLfo < 0 || toLfo >= kLfos) toLfo = fromLfo;
  if (!all && fromLayer == toLayer && fromLfo == toLfo) return;
  for (int lfo = all ? 0 : fromLfo; lfo < (all ? kLfos : fromLfo + 1); ++lfo) {
    const int target = all ? lfo : toLfo;
    CopyValues(fromLayer, P::Lfo(lfo, P::kLfoRate), toLayer, P::Lfo(target, P::kLfoRate), P::kLfoParams);
    // Start phase and hold lie outside the LFO's own run, one parameter per LFO, so they are
    // copied singly.
    CopyValues(fromLayer, P::kLfoStartPhase + lfo, toLayer, P::kLfoStartPhase + target, 1);
    CopyValues(fromLayer, P::kLfoHold + lfo, toLayer, P::kLfoHold + target, 1);
    CopyWave(fromLayer, 1 + lfo, toLayer, 1 + target);
  }
  TellCopied();
}

void VelmoraFX::CopyWaveform(const WavePlace& from, const WavePlace& to) {
  const auto exists = [](const WavePlace& place) {
    return place.layer >= 0 && place.layer < kNumBlocks && place.lfo >= -1 && place.lfo < kLfos;
  };
  if (from == to || !exists(from) || !exists(to)) return;
  const auto choice = [](const WavePlace& place) {
    return place.lfo < 0 ? static_cast<int>(P::kWaveform) : P::Lfo(place.lfo, P::kLfoWave);
  };
  CopyValues(from.layer, choice(from), to.layer, choice(to), 1);
  // The oscillator has lfo -1, which gives wave 0; LFO 0 has wave 1.
  CopyWave(from.layer, 1 + from.lfo, to.layer, 1 + to.lfo);
  TellCopied();
}

}  // namespace velmora_fx
