#pragma once

#include <array>
#include <cstdint>

#include "instrument/synth/piece.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/dsp/quick_half_band.h"

// Plays waves whose phase or pitch is modulated: several times for each frame, led in a smooth curve through
// the modulator's frames, and without the new harmonics that lie above hearing. Each doubling is a stage of
// its own, from the modulator up to the wave and back down to what is heard. With one stage all of it comes
// three frames late, with four of them five and a half. A held note that begins to be modulated, or no longer
// is, goes on without a jump, and falls behind or catches up unheard. One for each signal of a voice.
class FineWave {
 public:
  // For x2 to x16; none for x1.
  static int StagesFor(int oversampling);

  void Reset() {
    mNow.Reset();
    mFade = 0;
  }
  // The right channel goes on by itself, in another one.
  FineWave RightSide() const;

  // As GenerateWave, for up to kPieceFrames; without stages it is nothing else. `begins`: nothing was heard
  // before. Otherwise another number of stages fades in: it hears the modulators earlier or later, and their
  // high notes would tick.
  void Process(const WaveRequest& request, int stages, WavePart* parts, int count, float* left, float* right,
               int frames, bool begins);

 private:
  static constexpr int kMostStages = 4;

  // With one number of stages.
  class Way {
   public:
    int Stages() const { return mStages; }
    void Reset() {
      mStages = 0;
      mEarly = 0;
    }
    Way RightSide() const;
    void Begin(int stages, const WaveRequest& request, const WavePart* parts, int count, bool stereo);
    void Become(int stages, const WaveRequest& request, WavePart* parts, int count, bool stereo);
    void Play(const WaveRequest& request, WavePart* parts, int count, float* left, float* right, int frames);

   private:
    static constexpr int kPast = 3;                // of the modulator
    static constexpr int kRow = 2 * kPieceFrames;  // the most that is read at once

    struct Control {
      float past[kMostStages][kPast] = {};
      // As if it had rested at a value, in all stages from one on. Each multiplies it.
      void Rest(int stage, float value, float factor = 1);
      // The row, late by two frames of each stage, with what lies between its frames. Each
      // multiplies it.
      void Spread(const float* row, float* out, int frames, int stages, float first = 1, float others = 1);
    };

    void RestControls(const WaveRequest& request);
    void WarmUp(const WaveRequest& request, WavePart* parts, int count, bool stereo);
    void Read(const WaveRequest& request, WavePart* parts, int count, float* left, float* right, int frames);
    void Join(float* left, float* right, int frames);

    int mStages = 0;
    bool mStereo = false;
    float mEarly = 0;  // frames by which the wave is before its modulators
    Control mStep, mOffset, mWidth;
    QuickHalfBand mFilters[2][kMostStages];  // the first one gives what is heard
  };

  Way mNow, mBefore;
  int mFade = 0;                                   // frames left in which the way before is heard
  std::array<uint32_t, kMostWaveParts> mPhases{};  // its own
  int mPhaseCount = 0;
};
