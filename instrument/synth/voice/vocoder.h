#pragma once

#include "instrument/synth/piece.h"

// A modulator signal gives voices its spectrum: both are split into the same bands, and each band of a voice
// gets the level of the modulator's. Knows neither block nor voice. [audio thread]

inline constexpr int kMostVocoderBands = 110, kVocoderRow = 112;  // bands come in groups of 8

// Where the bands lie, from 100 Hz up to 12 kHz.
struct VocoderBands {
  int count = 0;
  float centers[kVocoderRow] = {};  // Hz; those beyond the count repeat the last one
  float damping = 1;                // 1 / Q
  float sampleRate = 0;

  // 4 to 110 bands. Costs nothing while nothing changes.
  void Set(int bands, double rate);
};

// The state of all bands of one channel.
struct VocoderFilters {
  alignas(32) float s1[kVocoderRow] = {}, s2[kVocoderRow] = {};
};

// What the modulator does during a piece.
struct VocoderLevels {
  int bands = 0;
  bool stereo = false;  // otherwise only channel 0 counts
  alignas(32) float levels[2][kPieceFrames][kVocoderRow];
  Row sibilance[2];  // its hiss, to be added as it is
};

struct VocoderSettings {
  double sibilance = 0;            // 0 to 1
  double attack = 0, release = 0;  // as the knobs have them: what is added to the usual pace
  double smooth = 0.99;            // what remains of the last level after one frame
  double tune = 1;                 // moves all bands
};

class VocoderModulator {
 public:
  void Reset() { *this = {}; }
  // A channel that is silent, or null, takes the other one's signal.
  void Process(const VocoderBands& bands, const VocoderSettings& settings, const float* left,
               const float* right, int n, VocoderLevels& levels);

 private:
  struct Channel {
    VocoderFilters filters;
    alignas(32) float followed[kVocoderRow] = {}, smoothed[kVocoderRow] = {};
    float low = 0, band = 0;  // of the filter that takes out the hiss
  };
  Channel mChannels[2];
};

// One for each voice. Run it before the voice's envelope and volume, so that the hiss ends with the note.
class VocoderCarrier {
 public:
  void Reset() { *this = {}; }
  // Replaces n frames by their vocoded version; `first` is their place in the piece. Mono without the right
  // row.
  void Process(const VocoderBands& bands, double tune, const VocoderLevels& levels, int first, float* left,
               float* right, int n);
  void BecomeStereo() { mFilters[1] = mFilters[0]; }

 private:
  VocoderFilters mFilters[2];
};
