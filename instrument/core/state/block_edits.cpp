#include "instrument/core/state/block_edits.h"

#include <algorithm>
#include <utility>

#include "framework/plugin/plugin.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/waves/wave_generator.h"

using P = BlockParam;
using G = GlobalParam;

namespace {

void CopyParams(SoundRecord& sound, int from, int to, int first, int end) {
  for (int param = first; param < end; ++param) {
    const int source = BlockParamIndex(from, param), target = BlockParamIndex(to, param);
    if (source >= 0 && target >= 0) sound.params[target] = sound.params[source];
  }
}

int WaveTypeParam(WavePlace place) {
  return BlockParamIndex(place.block,
                         place.wave == kOscillatorWave ? int{P::kWaveform} : P::Lfo(place.wave, P::kLfoWave));
}
WaveRecord& WaveAt(SoundRecord& sound, WavePlace place) {
  return sound.details.blocks[place.block].waves[place.wave];
}

}  // namespace

void CopyOscillator(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, P::kVolume, P::kDFM);
  CopyParams(sound, from, to, P::kSampleResample, P::kSampleResample + 1);
  WaveAt(sound, {to, kOscillatorWave}) = WaveAt(sound, {from, kOscillatorWave});
  sound.details.videoSpeeds[to] = sound.details.videoSpeeds[from];
  sound.samples[to] = sound.samples[from];
}

void CopyFilter(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, P::kFilterType, P::kMidiMap);
}

void CopyArpeggiator(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, P::kArpOn, P::kFXOn);
  CopyParams(sound, from, to, P::kArpRandom, P::kArpRandom + 4);
  CopyParams(sound, from, to, P::kStepTrigger, P::kStepTrigger + 1);
}

void CopyKeyMap(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, P::kMidiMap, P::kMidiMap + 1);
  sound.details.blocks[to].noteHighlight = sound.details.blocks[from].noteHighlight;
  CopyMicrotuning(sound, from, to);
}

void CopyMicrotuning(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, P::kNoteTuning, P::kNoteTuning + 12);
}

void CopyBlock(SoundRecord& sound, int from, int to) {
  CopyParams(sound, from, to, 0, P::kEnd);
  sound.details.blocks[to].waves = sound.details.blocks[from].waves;
  sound.details.blocks[to].noteHighlight = sound.details.blocks[from].noteHighlight;
  sound.links.blocks[to] = sound.links.blocks[from];
  if (sound.samples[to].samplePath.empty()) sound.samples[to] = sound.samples[from];
}

void CopyLfo(SoundRecord& sound, WavePlace from, WavePlace to) {
  const auto copy = [&](int source, int target) {
    sound.params[BlockParamIndex(to.block, target)] = sound.params[BlockParamIndex(from.block, source)];
  };
  for (int i = 0; i < P::kLfoParams; ++i) {
    copy(P::Lfo(from.wave, P::LfoId(i)), P::Lfo(to.wave, P::LfoId(i)));
  }
  copy(P::kLfoStartPhase + from.wave, P::kLfoStartPhase + to.wave);
  copy(P::kLfoHold + from.wave, P::kLfoHold + to.wave);
  WaveAt(sound, to) = WaveAt(sound, from);
}

void CopyWave(SoundRecord& sound, WavePlace from, WavePlace to) {
  const bool oscillators = from.wave == kOscillatorWave && to.wave == kOscillatorWave;
  // An LFO plays no samples.
  const double type = sound.params[WaveTypeParam(from)];
  sound.params[WaveTypeParam(to)] = oscillators ? type : std::min(type, kSampleWave - 1.0);
  WaveRecord& wave = WaveAt(sound, to) = WaveAt(sound, from);
  if (to.wave == kOscillatorWave) wave.noiseSeed = false;
  if (oscillators) sound.samples[to.block] = sound.samples[from.block];
}

void MirrorWave(SoundRecord& sound, WavePlace place) {
  double& type = sound.params[WaveTypeParam(place)];
  WaveRecord& wave = WaveAt(sound, place);
  switch (static_cast<Wave>(static_cast<int>(type))) {
    case Wave::kSawUp:
    case Wave::kExpRampUp:
      wave.mirrored = false;
      ++type;
      return;
    case Wave::kSawDown:
    case Wave::kExpRampDown:
      wave.mirrored = false;
      --type;
      return;
    case Wave::kSample:
      wave.mirrored = false;
      return;
    case Wave::kCustom:
      wave.points = CustomWaveform::Mirrored(wave.points);
      break;
    default:
      break;
  }
  wave.mirrored = !wave.mirrored;
}

void ResetBlock(SoundRecord& sound, int block, const iplug::Plugin& plugin) {
  const auto reset = [&](int param) { sound.params[param] = plugin.GetParam(param)->GetDefault(); };
  for (int param = 0; param < P::kEnd; ++param) reset(BlockParamIndex(block, param));
  for (int slot = 0; slot < kFXSlots; ++slot) reset(FXSendParamNumber(slot, block));
  for (WaveRecord& wave : sound.details.blocks[block].waves) wave.mirrored = wave.noiseSeed = false;
}

void SwapRoles(SoundRecord& sound, int modulator, int carrier) {
  const auto value = [&](int block, int param) -> double& {
    return sound.params[BlockParamIndex(block, param)];
  };
  const auto feeds = [&](int block, int other, bool on) {
    const int mask = static_cast<int>(value(block, P::kSendTo)), bit = 1 << other;
    value(block, P::kSendTo) = on ? mask | bit : mask & ~bit;
  };
  feeds(modulator, carrier, false);
  feeds(carrier, modulator, true);
  for (const int param :
       {P::kDFM, P::kAFM, P::kAM, P::kBlend, P::kBlendGain, P::kDFMGain, P::kAFMGain, P::kAMGain})
    std::swap(value(modulator, param), value(carrier, param));
  std::swap(sound.params[G::kSpectralBlend + modulator], sound.params[G::kSpectralBlend + carrier]);

  BlockLinks &a = sound.links.blocks[modulator], &b = sound.links.blocks[carrier];
  for (const int param : {P::kBlend, P::kBlendGain, P::kDFMGain, P::kAFMGain, P::kAMGain}) {
    for (int i = 0; i < kLinkMacros; ++i) std::swap(a.mMacroLinks[i][param], b.mMacroLinks[i][param]);
    for (int i = 0; i < kLinkPerfSources; ++i) std::swap(a.mPerfLinks[i][param], b.mPerfLinks[i][param]);
  }
  // The pedals are for what is heard, whoever makes it.
  for (int slot = 0; slot < kFXSlots; ++slot) {
    const int from = FXSendParamNumber(slot, modulator), to = FXSendParamNumber(slot, carrier);
    if (from >= 0 && to >= 0) std::swap(sound.params[from], sound.params[to]);
  }
  if (value(modulator, P::kOscOn) >= 0.5) value(carrier, P::kOscOn) = 1;
}
