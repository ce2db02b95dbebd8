#pragma once

#include "framework/synth/envelope.h"
#include "instrument/synth/block_settings.h"
#include "instrument/synth/control.h"
#include "instrument/synth/lane_bus.h"
#include "instrument/synth/smart_glide.h"
#include "instrument/synth/tails.h"

using Envelope = iplug::ADSREnvelope<double>;

struct EnvelopeRates {
  double attackStep = 1, decayPart = 1, releasePart = 1;

  EnvelopeRates() = default;
  EnvelopeRates(double attackMs, double decayMs, double releaseMs, double sampleRate);
};

// Everything that follows its target does so by time, whatever the sample rate. Each is the part that remains
// of the distance after one frame.
struct SmoothingRates {
  float levelRise = 0.5f, levelFall = 0.85f;
  float velocity = 0.998f, volume = 0.99f, cutoff = 0.7f, resonance = 0.99f, input = 0.93f;
  float dc = 0.996f;

  void SetSampleRate(double sampleRate, double dcHz);
};

// What the voices of a block share.
struct BlockState {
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

  int activeVoices = 8;
  double lastPitch = 0;  // Hz, of the note that began last: glides start there. 0 for none
  int nextLane = 0;      // for notes that come without a key press
  Transport transport;   // at the event or stretch that is at hand
  Tails tails;
  SmartGlide smartGlide;
  int pitchVersion = 0;  // grows when keys change their pitch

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
  Control cutoff, resonance, pulseWidth, phase, sustain;
  Control bend;  // octaves, from the wheel of channel 1
};
