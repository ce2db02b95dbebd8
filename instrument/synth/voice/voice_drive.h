#pragma once

#include <cstdint>

#include "instrument/synth/piece.h"
#include "instrument/synth/row_math.h"

// What the drive and the crusher of a voice are set to, for one stretch of frames.
struct DriveSetup {
  bool on = false;
  int type = 0;
  float drive = 0, bias = 0, tone = 1, mix = 0;  // drive and the others 0 to 1, bias -1 to 1

  float crushMix = 0;          // 0 to 1
  float antiAlias = 0;         // part of the way with each frame; 0 for none
  float hold = 1, jitter = 0;  // frames that each value is held, and how much of it is left to chance
  float steps = 0;             // of the values from 0 to 1; 0 for no rounding
};

// Overdrive, then fewer bits and samples, for one voice.
class VoiceDrive {
 public:
  void Reset(uint32_t seed);
  void Process(const DriveSetup& setup, float* left, float* right, int n);  // right may be null

 private:
  void Overdrive(const DriveSetup& setup, float* row, int channel, int n);
  void Crush(const DriveSetup& setup, float* const* rows, int channels, int n);

  Slide mBias, mGain, mMix;
  bool mMoves = false;  // the slides hold values
  float mTone[2] = {};
  float mSmoothed[2] = {}, mHeld[2] = {};
  float mCounter = 0;
  uint32_t mRandom = 1;
};
