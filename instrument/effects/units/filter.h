#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/units/glide.h"
#include "support/dsp/filter.h"

// The filter of the voices, as a pedal.
class FXFilter : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;

  void SetFilterOversampling(int factor) override;
  // The ladder's high-pass as the input less the low-pass. Before the first sound.
  void SetPlainLadderHighPass() { mSetup.plainLadderHighPass = mWanted.plainLadderHighPass = true; }

 private:
  static constexpr int kSlice = 64;

  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void RenderSlice(double* left, double* right, int frames);
  void FillRows(int frames);

  void BeginEmpty();

  // At full resonance a filter rings for ever. So it listens: when nothing has come in for a while, its
  // ringing fades, and it rests until something comes. Gives how many of the next frames it goes on like
  // that.
  int Listen(const double* left, const double* right, int frames);

  // Another type or style takes over. It hears the sound swell before it is heard itself: whatever it met at
  // once would set it ringing. Those that are chosen meanwhile wait.
  void Follow();
  bool Changes() const { return mSwelled < kSwell || mCrossed < kCross; }
  void Swell(float* const* sides, int frames) const;

  static constexpr int kSwell = 256, kCross = 256;  // frames

  FilterSetup mSetup, mWanted;
  SoftGlide mCutoff{2000}, mResonance;  // Hz, 0 to 1
  WetMix mMix;
  StereoFilter mFilter;
  FilterSetup mOldSetup;
  StereoFilter mOldFilter;
  int mSwelled = kSwell, mCrossed = kCross;
  bool mRests = false;    // since the mix was closed
  int mSilence = 0;       // frames since something came in
  double mRinging = 1;    // how much of what it gives is heard; at 0 it rests
  double mHeard[kSlice];  // that in each frame of a slice, unless all is heard
  bool mFades = false;

  struct Rows {
    float cutoff[kSlice], resonance[kSlice];
  };
  Rows mRows, mOldRows;   // of the slice, as the styles take them
  bool mSettled = false;  // the rows hold what is set
};
