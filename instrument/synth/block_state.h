#pragma once

#include <array>
#include <memory>

#include "instrument/numbers/block_params.h"
#include "instrument/synth/block_settings.h"
#include "instrument/synth/handover.h"
#include "instrument/synth/lane_bus.h"
#include "instrument/synth/lfo.h"
#include "instrument/synth/live_modulation.h"
#include "instrument/synth/mod_value.h"
#include "instrument/synth/route_fade.h"
#include "instrument/synth/tails.h"
#include "instrument/synth/voice/blend.h"
#include "instrument/synth/voice/envelope_row.h"
#include "instrument/synth/voice/smart_glide.h"
#include "instrument/synth/voice/vocoder.h"
#include "instrument/synth/waves/drawn_wave.h"
#include "instrument/synth/waves/sample_loop.h"
#include "instrument/synth/waves/sample_player.h"
#include "instrument/synth/waves/wave_tables.h"

class Voice;

// Everything that follows its target does so by time, whatever the sample rate. Each is the part that remains
// of the distance after one frame.
struct SmoothingRates {
  float levelRise = 0, levelFall = 0;
  float velocity = 0, volume = 0, phase = 0, pitch = 0, knob = 0;
  float sampleWidth = 0, cutoff = 0, resonance = 0, input = 0;

  float line = 0;  // for what moves in lines

  void SetSampleRate(double sampleRate);
  // The part of the way that such a value makes in n frames.
  float Way(int n) const { return n == kPieceFrames ? pieceWay : 1 - std::pow(line, static_cast<float>(n)); }
  float pieceWay = 1;
};

// How the oscillators of a voice spread in pitch and between the speakers.
struct UnisonShape {
  static constexpr int kMost = kMostWaveParts;
  int count = 0;
  float width = 0, detune = 0;
  std::array<float, kMost> ratio, left, right;

  // Keeps what it has while nothing changes that could be heard.
  void Update(int newCount, float newWidth, float newDetune);
};

// The DC blocker of all voices. Another setting runs beside the old one and takes over smoothly.
struct DCBlocking {
  struct Setting {
    double hz = 30;
    float keep = 0;
    bool operator==(const Setting&) const = default;
  };
  Setting wanted, now, before;
  int version = 0;   // grows when a new one begins
  double time = 1;   // of the change, 0 to 1
  Slide part{1, 1};  // of the new one, during the piece

  void Set(double hz, double sampleRate);
  void Arrive();
  void BeginPiece(double sampleRate, int frames);
};

struct BlockState;

// Signals that other blocks send to this one.
struct BlockInputs {
  LaneBus dfm, afm, am;
  std::array<LaneBus, kNumSynthBlocks> blend;                  // one for each sending block
  std::array<const BlockState*, kNumSynthBlocks> sources{};    // the sending blocks, null for the others
  std::array<const RouteFade*, kNumSynthBlocks> blendFades{};  // how much their blends count
  // For the last step of "Blend": one for each voice, or none while no route needs them.
  std::array<std::vector<SpectralBlend>, kNumSynthBlocks> spectral;

  BlockInputs();
  void Clear();
  bool Has(int lane) const;
};

// Where the voices of a block send their sound, besides its output.
struct SendTargets {
  struct Target {
    LaneBus* bus;
    bool shared;            // all notes over there hear all notes from here
    const RouteFade* fade;  // null where the receiver fades
  };
  std::array<Target, kNumSynthBlocks> targets;
  int count = 0;

  void Add(LaneBus& bus, bool shared, const RouteFade* fade) { targets[count++] = {&bus, shared, fade}; }
  void Write(int lane, const float* left, const float* right, int first, int n) const;
};

// What the voices of a block share.
struct BlockState {
  BlockState() { output.MakeRoom(); }

  BlockSettings settings;
  int index = 0;
  double sampleRate = 44100;
  double tuningHz = 440;
  int scaleRoot = 0, scale = 0;
  int oscOversampling = 2, filterOversampling = 2;
  DCBlocking dc;
  SmoothingRates smoothing;
  EnvelopeRates ampRates, filterRates;
  LiveModulation modulation;

  // Of the LFOs, then of the oscillator.
  static constexpr int kDrawnWaves = 5, kOscillatorWave = 4;
  std::array<Received<DrawnWave>, kDrawnWaves> drawnWaves;
  std::shared_ptr<const DrawnWave> drawnBefore;  // what the oscillator comes from, null for none
  Slide redrawn{1, 1};                           // how much of the new one is heard during the piece

  bool mirrored = false;  // even waves and noise are upside down

  Received<SampleBuffer> sample;
  int sampleVersion = 0;                  // grows when there is another one
  int samplesStarted = 0;                 // notes since the last reset
  SamplePlayer* samplePlayers = nullptr;  // one for each voice
  bool resamples = true;                  // otherwise "PW" leaves a sample's pitch alone

  std::array<LfoSettings, 4> lfos;
  std::array<SynthLFO, 4> lfoStates;  // for all notes
  // LFOs that each voice has for itself, or with an envelope of its own.
  bool VoiceRuns(int lfo) const { return !lfos[lfo].FollowsClock(); }
  bool VoiceShapes(int lfo) const { return VoiceRuns(lfo) || HasEnvelope(lfo); }
  bool HasEnvelope(int lfo) const {
    return lfos[lfo].envAmount > 0.0001 || modulation.Links(BlockParam::Lfo(lfo, BlockParam::kLfoEnvAmount));
  }

  Voice* voices = nullptr;  // those that may sound: activeVoices of them
  int activeVoices = 8;
  double bendsPerOctave = 6;  // how far the wheels of channels 2 to 16 move for one octave
  double lastPitch = 0;       // Hz, of the note that began last: glides start there. 0 for none
  int lastVoice = 0;          // that began a note
  int nextLane = 0;           // for notes that come without a key press
  int pattern = -1;           // the block whose arpeggio it plays, -1 none: lanes count steps then
  SongClock transport;        // at the event or stretch that is at hand
  SmartGlide smartGlide;
  int pitchVersion = 0;  // grows when keys change their pitch
  int kindVersion = 0;   // grows when a switch makes another sound of the notes that are held
  UnisonShape unison;
  VocoderBands vocoderBands;

  ModValue blendMode;    // 0 to 23: how this block blends into others
  RouteFade blendTurn;   // closed while the knob leaps to a distant mode
  int spectralMode = 0;  // the way of the last step
  BlockInputs inputs;
  bool fed = false;  // by another block
  LaneBus output;    // mono: what other blocks' parameters follow
  bool outputWanted = false;
  std::array<const LaneBus*, kNumSynthBlocks> outputs{};  // of all blocks
  std::array<SendTargets, kNumVoiceSignals> sends;        // that of kOutput stays empty
  Tails tails;

  // Takes a parameter of an LFO; false when it isn't one.
  bool SetLfo(int param, double value);
  void SetSampleRate(double rate);
  void UpdateRates();  // after a change of the envelopes' times

  double SamplePitch() const { return PitchOfSample(settings.sampleBaseNote); }
  // The frequency of a key: scale, "MIDI Map", scale again, tuning. The pitch for every purpose.
  double PitchOf(int key, double transpose) const;
  // The note that a key plays.
  int NoteOf(int key, double transpose) const;
};

// `mod(destination, row)` gives what a destination receives.
template <class Mod>
LfoModulation ModulationOfLfo(int lfo, Row& phase, Mod&& mod) {
  using P = BlockParam;
  Row row;
  const auto value = [&](P::LfoId param) -> double { return mod(P::Lfo(lfo, param), row).At(0); };
  LfoModulation m;
  m.rate = value(P::kLfoRate);
  m.gain = value(P::kLfoGain);
  m.envAmount = value(P::kLfoEnvAmount);
  m.attack = value(P::kLfoAttack);
  m.decay = value(P::kLfoDecay);
  m.sustain = value(P::kLfoSustain);
  m.release = value(P::kLfoRelease);
  const ModValue start = mod(P::kLfoStartPhase + lfo, phase);
  m.phase = start.row;
  m.startPhase = start.value;
  return m;
}

// What a block works out once per piece for all its voices.
struct BlockPiece {
  int frames = 0;
  bool drifts = false;  // the slow wander of unison voices takes its next step
  ModValue cutoff, resonance, pulseWidth, phase, sustain;
  ModValue filterEnvAmount, filterVelocity, filterKeyTrack, filterSustain;
  ModValue bend;  // octaves, from the wheel of channel 1
  ModValue masterCutoff, masterResonance;
  ModSources sources;                      // of the whole block
  const float* sidechain[2] = {};          // null for none
  const VocoderLevels* vocoder = nullptr;  // likewise
};
