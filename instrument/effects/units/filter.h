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
  void SetPlainLadderHighPass() { mSetup.plainLadderHighPass = true; }

 private:
  static constexpr int kSlice = 64;

  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void FillRows(int frames);

  void Become(const FilterSetup& setup);

  FilterSetup mSetup;
  SoftGlide mCutoff{2000}, mResonance;  // Hz, 0 to 1
  WetMix mMix;
  StereoFilter mFilter;
  // Another type or style comes in while the one before goes.
  StereoFilter mOldFilter;
  FilterSetup mOldSetup;
  Glide mCrossover{1};
  float mCutoffs[kSlice], mResonances[kSlice];  // of the slice, as the style takes them
  bool mSettled = false;                        // the rows hold what is set
};
