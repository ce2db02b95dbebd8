#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/units/glide.h"
#include "support/dsp/biquad.h"

// Bass, middle and treble: shelves at 100 Hz and 5 kHz, a bell at 1 kHz.
class FXEq : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;

 private:
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void Recalc();

  static constexpr int kBands = 3;
  static constexpr int kGlideFrames = 256;
  typedef double Stereo __attribute__((vector_size(16)));

  // Moving gains would thump if the coefficients jumped, so they take a moment as well.
  struct Band {
    Biquad now, step, target;
    Stereo memory1 = {}, memory2 = {};
  };
  Band mBands[kBands];
  int mGlideLeft = 0;
  double mSlope = 0;
  double mGains[kBands] = {};  // dB
  WetMix mMix;
};
