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
  bool Rests() const { return !mVolume.Moving() && mChange >= 1 && !IsOutdated() && mNow.Rests(); }
  // Leaves nothing that could harm a device or an ear. Gives the peak of what it leaves.
  static double Guard(double* left, double* right, int frames);

 private:
  struct DCBlocker {
    bool on = true;
    double hz = 30, keep = 1;
    struct Memory {
      double in = 0, out = 0;
      bool Rests() const { return in == 0 && out == 0; }
      bool Fades() const { return in == 0 && out < 1e-12 && out > -1e-12; }  // to nothing
    } memory[2];

    double Next(Memory& last, double in) const;
    void Process(double* const* rows, int first, int frames);
    bool Rests() const { return !on || (memory[0].Rests() && memory[1].Rests()); }
  };
  bool IsOutdated() const { return mNow.on != mWanted.on || mNow.keep != mWanted.keep; }
  void BlockDC(double* const* rows, int frames);

  Glide mVolume{1};
  double mSampleRate = 44100;
  // Another setting runs beside the old one, and takes over softly.
  DCBlocker mWanted, mNow, mBefore;
  double mChange = 1;   // 0 to 1
  bool mSilent = true;  // nothing would be heard of a leap
};
