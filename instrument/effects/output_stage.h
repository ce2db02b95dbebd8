#pragma once

#include "instrument/effects/units/glide.h"

// What every sound passes on its way out. [audio thread]
class OutputStage {
 public:
  static constexpr double kLimit = 8;  // the most that a device gets

  void Reset(double sampleRate);
  void SetVolume(double volume) { mVolume.To(volume); }
  void SetDCBlocker(bool on, double hz);

  // "Master Vol", then whatever doesn't move is taken out.
  void Process(double* left, double* right, int frames);
  // Whether it would leave silence as it is.
  bool Rests() const { return !mVolume.Moving() && mDCBlockers[0].Rests() && mDCBlockers[1].Rests(); }
  // Leaves nothing that could harm a device or an ear.
  static void Guard(double* left, double* right, int frames);

 private:
  // y = x - last x + keep * last y
  struct DCBlocker {
    double lastIn = 0, lastOut = 0;
    bool Rests() const { return lastIn == 0 && lastOut == 0; }
    void Process(double* row, double keep, int frames);
  };

  Glide mVolume{1};
  bool mBlocksDC = true;
  double mSampleRate = 44100, mHz = 30, mKeep = 1;
  DCBlocker mDCBlockers[2];
};
