#pragma once

#include <cstdint>

#include "instrument/synth/mod_value.h"
#include "support/dsp/quick_half_band.h"

// What the drive and the crusher of a voice are set to, for one stretch of frames.
struct DriveSetup {
  int type = 0;
  float drive = 0, bias = 0, tone = 1, mix = 0;  // drive and the others 0 to 1, bias -1 to 1

  float crushMix = 0;          // 0 to 1
  float pace = 1;              // frames for each one at 48 kHz
  float antiAlias = 1;         // part of the way with each frame; 1 for no filter
  float hold = 1, jitter = 0;  // frames at 48 kHz that each value is held, and how much is left to chance
  float steps = 0;             // of the values from 0 to 1; 0 for no rounding
};

// Overdrive, then fewer bits and samples, for one voice. Knobs are followed smoothly. With overdrive a sound
// comes two frames late.
class VoiceDrive {
 public:
  void Reset(uint32_t seed);
  // It is switched off, and begins anew when it is needed again.
  void Rest() { Reset(mRandom); }
  // The right side goes on from where the left one is.
  void BecomeStereo();
  // `way` is the part of the way that knobs come nearer meanwhile. `right` may be null.
  void Process(const DriveSetup& setup, float way, float* left, float* right, int n);

 private:
  // One signal at twice the rate. The plain one goes the same way, so that both can be mixed.
  struct Overdriven {
    QuickHalfBand up, plain, bent;
    float last[3] = {};  // of the curve
    float toned = 0;
  };

  void Overdrive(const DriveSetup& setup, float* const* rows, int channels, int n);
  void BeginOverdrive(const DriveSetup& setup, Overdriven& sound, float x);
  void Tone(float* row, float& memory, float pace, int n) const;
  void Crush(const DriveSetup& setup, float* const* rows, int channels, int n);

  // A knob on its way.
  struct Knob {
    Slide slide;
    float step = 0;  // for each frame
  };
  void Follow(Knob& knob, float target, float way, int n) const;

  Knob mDrive, mBias, mTone, mMix, mCrushMix, mAntiAlias;
  int mType = 0;                               // of the curve that `last` belongs to
  bool mMoves = false;                         // the knobs hold values
  bool mOverdrives = false, mCrushes = false;  // the memories do
  Overdriven mOverdriven[2];
  float mLate = 0;  // how much of the plain sound comes through the filters: all of it, a moment later
  float mSmoothed[2] = {}, mHeld[2] = {};
  float mCounter = 0;
  uint32_t mRandom = 1;
};
