#include "instrument/synth/velmora_dsp.h"

#include <algorithm>
#include <vector>

#include "framework/synth/midi_synth.h"
#include "instrument/synth/block_params.h"
#include "instrument/synth/note_input.h"
#include "instrument/synth/scales.h"
#include "instrument/synth/voice.h"

using P = BlockParam;

namespace {

// Voices that are rendered side by side.
constexpr int kGroup = 32;

constexpr int kPitchBendRange = 2211, kPolyphony = 2213;

}  // namespace

class VelmoraDSP<double>::Core {
 public:
  explicit Core(int maxVoices) : voices(std::clamp(maxVoices, 1, kMaxVoices)) {
    for (Voice& voice : voices) {
      voice.Init(state);
      synth.AddVoice(&voice);
    }
    SetPolyphony(8);
  }

  void SetPolyphony(int count) {
    count = std::clamp(count, 1, static_cast<int>(voices.size()));
    for (size_t i = count; i < voices.size(); ++i) voices[i].Cut();
    synth.Allocator().SetMaxVoices(count);
    state.activeVoices = count;
  }

  BlockState state;
  NoteInput input;
  iplug::MidiSynth synth;
  std::vector<Voice> voices;
  ParamRamp cutoff, resonance, pulseWidth, phase, sustain, bend;
  double bendRange = 2;
  int64_t position = 0;  // frames rendered since the last reset
  std::vector<VoiceRows> rows = std::vector<VoiceRows>(kGroup);
};

VelmoraDSP<double>::VelmoraDSP(int maxVoices) : mCore(std::make_unique<Core>(maxVoices)) {
  Reset(44100, 512);
}
VelmoraDSP<double>::~VelmoraDSP() = default;

void VelmoraDSP<double>::SetIndex(int index) {
  mCore->state.index = index;
}
const BlockSettings& VelmoraDSP<double>::Settings() const {
  return mCore->state.settings;
}

void VelmoraDSP<double>::Reset(double sampleRate, int blockSize) {
  if (sampleRate > 0) mCore->state.SetSampleRate(sampleRate);
  SilenceVoicesAndClearMidiState();
  mCore->synth.SetSampleRateAndBlockSize(mCore->state.sampleRate, blockSize);
  SnapAudioStateToCurrentParams();
}
void VelmoraDSP<double>::SetBlockSize(int) {}

void VelmoraDSP<double>::SetParam(int param, double value) {
  if (!std::isfinite(value)) return;
  Core& core = *mCore;
  if (param == kPolyphony) return core.SetPolyphony(static_cast<int>(std::lround(value)));
  if (param == kPitchBendRange) {
    core.bendRange = value;
    return core.synth.SetPitchBendRange(std::clamp(static_cast<int>(std::lround(value)), 0, 24));
  }
  if (!core.state.settings.Set(param, value)) return;
  core.state.UpdateRates();
  ++core.state.pitchVersion;
  if (param == P::kLegato) {
    using Allocator = iplug::VoiceAllocator;
    core.synth.Allocator().SetPolyMode(core.state.settings.legato ? Allocator::kLegato : Allocator::kPoly);
  }
  if (param == P::kSmartGlide && !core.state.settings.smartGlide) core.state.smartGlide.Clear();
  if (param == P::kOscOn && !core.state.settings.on) {
    for (Voice& voice : core.voices) voice.Cut();
  }
}
void VelmoraDSP<double>::SetTuning(double hz) {
  mCore->state.tuningHz = hz;
  ++mCore->state.pitchVersion;
}
void VelmoraDSP<double>::SetOversampling(int oscillators, int filters) {
  mCore->state.oscOversampling = oscillators;
  mCore->state.filterOversampling = filters;
}
void VelmoraDSP<double>::SetDCBlocker(bool on, double hz) {
  mCore->state.dcBlocker = on;
  mCore->state.dcHz = hz;
  mCore->state.SetSampleRate(mCore->state.sampleRate);
}
void VelmoraDSP<double>::SnapAudioStateToCurrentParams() {
  Core& core = *mCore;
  const BlockSettings& s = core.state.settings;
  core.cutoff.Jump(s.cutoff);
  core.resonance.Jump(s.resonance);
  core.pulseWidth.Jump(s.pulseWidth);
  core.phase.Jump(s.phase);
  core.sustain.Jump(s.sustain);
  core.bend.Jump(mPitchBendValue * core.bendRange / 12);
}

void VelmoraDSP<double>::ProcessMidiMsg(const iplug::IMidiMsg& msg, int lane, bool fromSequencer,
                                        bool keyboardRouted, bool linkedArpActive) {
  Core& core = *mCore;
  iplug::NoteStart note{.lane = lane};
  BlockState& state = core.state;
  const NoteInput::Context context{state.settings, state.smartGlide, core.position + msg.mOffset,
                                   state.sampleRate};
  if (core.input.Take(msg, keyboardRouted, context, note)) core.synth.Add(msg, note);
}
bool VelmoraDSP<double>::IsNoteActive(int note) const {
  const auto& voices = mCore->voices;
  return std::any_of(voices.begin(), voices.end(),
                     [note](const Voice& v) { return v.GetBusy() && v.mSoundingKey == note; });
}
bool VelmoraDSP<double>::HasActiveVoices() const {
  const auto& voices = mCore->voices;
  return !mCore->state.tails.Empty() ||
         std::any_of(voices.begin(), voices.end(), [](const Voice& v) { return v.GetBusy(); });
}
void VelmoraDSP<double>::SilenceVoicesAndClearMidiState() {
  mCore->input.Clear();
  mCore->state.smartGlide.Clear();
  mCore->state.lastPitch = 0;
  mCore->state.nextLane = 0;
  mCore->synth.ClearMidi();
  mCore->synth.Allocator().Clear();
  for (Voice& voice : mCore->voices) voice.Reset();
  mCore->state.tails.Clear();
}

void VelmoraDSP<double>::RenderPiece(const Transport& transport, int frames, float* left, float* right) {
  Core& core = *mCore;
  BlockState& state = core.state;
  const BlockSettings& s = state.settings;
  Row cutoffRow, resonanceRow, pulseWidthRow, phaseRow, sustainRow, bendRow;
  const auto next = [&](ParamRamp& ramp, double value, double seconds, Row& row) {
    ramp.Glide(value, static_cast<int>(seconds * state.sampleRate));
    return ramp.Next(row, frames);
  };
  BlockPiece piece;
  piece.frames = frames;
  piece.cutoff = next(core.cutoff, s.cutoff, 0.01, cutoffRow);
  piece.resonance = next(core.resonance, s.resonance, 0.01, resonanceRow);
  piece.pulseWidth = next(core.pulseWidth, s.pulseWidth, 0.01, pulseWidthRow);
  piece.phase = next(core.phase, s.phase, 0.05, phaseRow);
  piece.sustain = next(core.sustain, s.sustain, 0.005, sustainRow);
  piece.bend = next(core.bend, mPitchBendValue * core.bendRange / 12, 0.005, bendRow);

  const FilterSetup filter{static_cast<FilterType>(s.filterType), static_cast<FilterStyle>(s.filterStyle),
                           static_cast<float>(state.sampleRate), state.filterOversampling};
  core.position += frames;
  core.synth.Run(frames, [&](int first, int n) {
    state.transport = transport;
    state.transport.beat += first / state.sampleRate * transport.BeatsPerSecond();
    for (int from = 0; from < state.activeVoices;) {
      Voice* group[kGroup];
      FilterChannel channels[2 * kGroup];
      int count = 0, channelCount = 0;
      for (; from < state.activeVoices && count < kGroup; ++from) {
        Voice& voice = core.voices[from];
        if (!voice.GetBusy()) continue;
        VoiceRows& rows = core.rows[count];
        group[count++] = &voice;
        voice.Oscillate(piece, first, n, rows);
        channels[channelCount++] = {rows.left, rows.cutoff, rows.resonance, &voice.Filter(0)};
        if (rows.stereo)
          channels[channelCount++] = {rows.right, rows.cutoff, rows.resonance, &voice.Filter(1)};
      }
      ProcessFilters(filter, channels, channelCount, n);
      for (int i = 0; i < count; ++i) group[i]->Finish(n, core.rows[i], left + first, right + first);
    }
    state.tails.Render(n, [&](VoiceSignal signal, int, const float* l, const float* r, int tailFrames) {
      if (signal != kOutput) return;
      Rows().Add(left + first, l, tailFrames);
      Rows().Add(right + first, r, tailFrames);
    });
  });
}

int VelmoraDSP<double>::SnapNoteToScale(int note, int root, int scale) {
  return ::SnapNoteToScale(note, root, scale);
}
int VelmoraDSP<double>::GetMappedNote(int note, int mask) {
  return ::GetMappedNote(note, mask);
}
