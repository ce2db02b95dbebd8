#pragma once

#include <cmath>
#include <cstdint>

#include "instrument/synth/voice/envelope_row.h"

// What the knobs of an LFO say.
struct LfoSettings {
  enum Wave : int {
    kSine,
    kTriangle,
    kSawUp,
    kSawDown,
    kSquare,
    kExpRampUp,
    kExpRampDown,
    kCustom,
    kNoise,
    kRandomSquare
  };
  enum Retrigger : int { kFree, kRestart, kPerVoice };

  double rate = 2;  // Hz, 0.1 to 100
  double gain = 1;
  bool sync = false;  // the rate chooses a note value
  int retrigger = kFree;
  int wave = kSine;
  double envAmount = 0;  // how far the envelope decides about the depth; below 0 it doesn't
  double attack = 1, decay = 100, sustain = 1, release = 300;  // ms
  double startPhase = 0;                                       // cycles
  bool hold = false;                                           // one cycle, then it stays at its end
  bool mirror = false;                                         // turns the even waves upside down
  bool randomStart = false;
  double swing = 0;                // 0 to 1: of every two synced cycles the first takes longer
  const double* custom = nullptr;  // the drawn wave, kDrawnLength + 1 values of one cycle

  // Runs with the song instead of with notes.
  bool FollowsClock() const { return retrigger == kFree && !hold; }
};

// What is added to the knobs, as amounts of -1 to 1.
struct LfoModulation {
  double rate = 0, gain = 0, envAmount = 0, attack = 0, decay = 0, sustain = 0, release = 0, startPhase = 0;
  const float* phase = nullptr;  // cycles, frame by frame
};

// A slow oscillator. Blocks have four for all their notes, voices have copies of them. [audio thread]
class SynthLFO {
 public:
  explicit SynthLFO(double sampleRate = 44100) : mSampleRate(sampleRate) {}

  // A note begins. Unless the settings make it start over, the LFO goes on at `phase` in `cycle`, which are
  // those of the block's own LFO. The seed is never 0; equal seeds give equal random waves.
  void Trigger(const LfoSettings& settings, double phase, int64_t cycle, uint32_t seed);
  void Release() { mEnvelope.Release(); }

  // The next n frames, without the envelope. The transport is that of the first one. Rate and gain hold still
  // for one call, and the gain glides from one to the next.
  ModValue Process(const LfoSettings& settings, const LfoModulation& modulation, const SongClock& transport,
                   Row& row, int n);

  // Applies this LFO's envelope to n frames, be they its own or those of the LFO that it is a copy of. The
  // signal may lie in the same row.
  ModValue ApplyEnvelope(const LfoSettings& settings, const LfoModulation& modulation, const ModValue& signal,
                         Row& row, int n);

  double Phase() const { return mPhase; }
  // Where its wave is read, 0 to 1.
  double Place() const { return mPhase + mOffset - std::floor(mPhase + mOffset); }
  int64_t Cycle() const { return mCycle; }

 private:
  double Frequency(const LfoSettings& settings, double change, double beatsPerSecond);
  // Cycles per frame for the next n frames.
  double ClockStep(const LfoSettings& settings, const SongClock& transport, double frequency, int n);
  void WritePhases(const LfoSettings& settings, const LfoModulation& modulation, double step, Row& row,
                   int n);
  void Shape(const LfoSettings& settings, int64_t cycle, Row& row, int n);

  double mSampleRate;
  double mPhase = 0;      // of the next frame, 0 to 1
  int64_t mCycle = 0;     // whole cycles behind it
  double mTravelled = 0;  // of the one cycle of "Hold"
  bool mBegins = true;    // nothing to glide from
  double mOffset = 0;     // how far from the phase the wave is read
  float mGain = 0, mShape = 0;

  bool mLocked = false;  // to the song
  double mBeat = 0;      // where the song should be at the next frame
  double mFrequency = 0, mBeatsPerSecond = 0;

  double mRate = 0, mPosition = 0;  // the last rate and where it lies on its knob
  Envelope mEnvelope{"lfo"};
  EnvelopeRates mEnvelopeRates;
  double mEnvelopeTimes[3] = {-1, -1, -1};
};
