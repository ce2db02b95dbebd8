#pragma once

#include "instrument/synth/piece.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/dsp/quick_half_band.h"

// Plays waves whose phase or pitch is modulated: twice for each frame, led in a smooth curve through the
// modulator's frames, and without the new harmonics that lie above hearing. All of it comes three frames
// late. A held note that begins to be modulated goes on without a jump, and falls behind unheard. One for
// each signal of a voice.
class FineWave {
 public:
  void Reset() { mRuns = false; }
  bool Runs() const { return mRuns; }
  // The right channel goes on by itself, in another one.
  FineWave RightSide() const;

  // As GenerateWave, for up to kPieceFrames. `begins`: nothing was heard before.
  void Process(const WaveRequest& request, WavePart* parts, int count, float* left, float* right, int frames,
               bool begins);
  // Hands the parts back to GenerateWave.
  void Stop(WavePart* parts, int count, float step);

 private:
  static constexpr int kPast = 3;               // of the modulator
  static constexpr float kCatchUp = 1 / 256.f;  // 7 cents

  struct Control {
    float past[kPast] = {};
    // The row, two frames late, with what lies between its frames.
    void Spread(const float* row, float* out, int frames, float factor = 1);
  };

  void Begin(const WaveRequest& request, WavePart* parts, int count, bool stereo);
  void GoOn(const WaveRequest& request, WavePart* parts, int count, bool stereo);
  static void Play(const WaveRequest& request, WavePart* parts, int count, float* left, float* right,
                   int frames);

  bool mRuns = false, mStereo = false;
  float mEarly = 0;  // frames by which the wave is before its modulators
  Control mStep, mOffset, mWidth;
  QuickHalfBand mFilters[2];
};
