#pragma once

#include <array>

// What the knobs of a block say, in the engine's units: percentages as fractions, switches as bools. A new
// block has the values of a new sound.
struct BlockSettings {
  // Oscillator
  double volume = 0.5;
  int waveform = 0;
  double tune = 0, fine = 0, octave = 0;  // semitones, cents, octaves
  double pulseWidth = 0.5, pulseWidthRandom = 0;
  int unison = 1;
  double width = 0, detune = 0;
  double pan = 0;
  double phase = 0;  // cycles
  bool on = true, retrigger = false, keyTracking = true;
  double velSens = 0;
  bool snapTune = true, snapOctave = true;
  int midiMap = 4095;                   // the pitch classes that may sound
  std::array<double, 12> noteTuning{};  // semitones

  // Envelopes, in ms
  double attack = 10, decay = 100, sustain = 0.7, release = 300;
  double filterAttack = 10, filterDecay = 100, filterSustain = 0.7, filterRelease = 300;

  // Playing
  double glissando = 0;  // ms
  bool alwaysGlide = false, smartGlide = false, legato = false;
  bool splitOn = false;
  int splitLow = 0, splitHigh = 127;

  // Filter
  int filterType = 0, filterStyle = 0;
  double cutoff = 20000, resonance = 0;
  double filterEnvAmount = 0, filterVelocity = 0, filterKeyTrack = 0;

  // Drive and crusher
  bool fxOn = false;
  double fxDrive = 0, fxBias = 0, fxTone = 1, fxMix = 0;
  int fxType = 0;
  double bitDepth = 32, rateRedux = 1, jitter = 0, aaFilter = 20000, crushMix = 0;  // mix in percent

  // Routes to other blocks
  bool dfm = false, afm = false, am = false;
  int sendTo = 0;  // bit k: block k
  double blend = 0;
  double blendGain = 100, dfmGain = 100, afmGain = 100, amGain = 100;
  bool solo = false;
  bool sidechainFM = false, sidechainAM = false;

  // Vocoder
  bool vocoder = false;
  double vocLow = 0, vocMid = 0, vocHigh = 0;  // dB
  int vocBands = 8;
  double vocSibilance = 0, vocAttack = 0, vocRelease = 0, vocSmooth = 0.99, vocTrack = 0;

  // Sample
  int sampleLoop = 0;
  double sampleLoopStart = 0, sampleLoopEnd = 1, sampleLoopShift = 0;
  int sampleBaseNote = 60;
  double sampleFadeIn = 0, sampleFadeOut = 0;
  int sampleFadeInCurve = 0, sampleFadeOutCurve = 0;
  bool samplePingPong = false, sampleReverse = false, sampleZeroSnap = false;
  double sampleStartRandom = 0;

  // Takes the plain value of a parameter (block_params.h). False when it isn't one of these.
  bool Set(int param, double value);
};
