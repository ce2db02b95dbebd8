#pragma once

#include <array>
#include <memory>

#include "framework/synth/envelope.h"
#include "instrument/synth/block_settings.h"
#include "instrument/synth/control.h"
#include "instrument/synth/lane_bus.h"
#include "instrument/synth/modulation.h"
#include "instrument/synth/smart_glide.h"
#include "instrument/synth/tails.h"
#include "instrument/synth/wave_tables.h"

class Voice;

using Envelope = iplug::ADSREnvelope<double>;

struct EnvelopeRates {
  double attackStep = 1, decayPart = 1, releasePart = 1;

  EnvelopeRates() = default;
  EnvelopeRates(double attackMs, double decayMs, double releaseMs, double sampleRate);
};

// Everything that follows its target does so by time, whatever the sample rate. Each is the part that remains
// of the distance after one frame.
struct SmoothingRates {
  float levelRise = 0, levelFall = 0;
  float velocity = 0, volume = 0, phase = 0, cutoff = 0, resonance = 0, input = 0, dc = 0;

  void SetSampleRate(double sampleRate, double dcHz);
};

// How the oscillators of a voice spread in pitch and between the speakers.
struct UnisonShape {
  static constexpr int kMost = 64;
  int count = 0;
  float width = 0, detune = 0;
  std::array<float, kMost> ratio, left, right;

  // Keeps what it has while nothing changes that could be heard.
  void Update(int newCount, float newWidth, float newDetune);
};

struct BlockState;

// Signals that other blocks send to this one.
struct BlockInputs {
  LaneBus dfm, afm, am;
  std::array<LaneBus, kNumSynthBlocks> blend;                // one for each sending block
  std::array<const BlockState*, kNumSynthBlocks> sources{};  // the sending blocks, null for the others
  std::array<float, kNumSynthBlocks> blendMode{};            // 0 to 23, as in "Blend"
  std::array<int, kNumSynthBlocks> spectralMode{};

  BlockInputs();
  void Clear();
  bool Has(int lane) const;
};

// Where the voices of a block send their sound, besides its output.
struct SendTargets {
  std::array<LaneBus*, kNumSynthBlocks> buses{};
  int count = 0;

  void Add(LaneBus& bus) { buses[count++] = &bus; }
};

// What the voices of a block share.
struct BlockState {
  BlockState() { output.MakeRoom(); }

  BlockSettings settings;
  int index = 0;
  double sampleRate = 44100;
  double tuningHz = 440;
  int scaleRoot = 0, scale = 0;
  int oscOversampling = 1, filterOversampling = 2;
  bool dcBlocker = true;
  double dcHz = 30;
  SmoothingRates smoothing;
  EnvelopeRates ampRates, filterRates;
  std::shared_ptr<const WaveBank> drawnWave;
  std::unique_ptr<Modulation> modulation = std::make_unique<Modulation>();

  Voice* voices = nullptr;  // those that may sound: activeVoices of them
  int activeVoices = 8;
  double bendsPerOctave = 6;  // how far the wheels of channels 2 to 16 move for one octave
  double lastPitch = 0;       // Hz, of the note that began last: glides start there. 0 for none
  int nextLane = 0;           // for notes that come without a key press
  Transport transport;        // at the event or stretch that is at hand
  SmartGlide smartGlide;
  int pitchVersion = 0;  // grows when keys change their pitch
  UnisonShape unison;

  BlockInputs inputs;
  bool fed = false;        // by another block
  bool voicesSend = true;  // off where someone else writes what this block sends
  LaneBus output;          // mono: what other blocks' parameters follow
  bool outputWanted = false;
  std::array<const LaneBus*, kNumSynthBlocks> outputs{};  // of all blocks
  std::array<SendTargets, kNumVoiceSignals> sends;        // that of kOutput stays empty
  Tails tails;

  void SetSampleRate(double rate);
  void UpdateRates();  // after a change of the envelopes' times

  // The frequency of a key: scale, "MIDI Map", scale again, tuning. The pitch for every purpose.
  double PitchOf(int key, double transpose) const;
  // The note that a key plays.
  int NoteOf(int key, double transpose) const;
};

// What a block works out once per piece for all its voices.
struct BlockPiece {
  int frames = 0;
  bool drifts = false;  // the slow wander of unison voices takes its next step
  Control cutoff, resonance, pulseWidth, phase, sustain;
  Control bend;  // octaves, from the wheel of channel 1
  Control masterCutoff, masterResonance;
  ModSources sources;              // of the whole block
  const float* sidechain[2] = {};  // null for none
};
