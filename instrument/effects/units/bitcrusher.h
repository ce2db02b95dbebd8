#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/units/glide.h"
#include "instrument/effects/units/run_out.h"
#include "support/random.h"

// Fewer bits and fewer samples.
class FXBitcrusher : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;

 private:
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void Crush(double* left, double* right, int frames);

  double mBits = 32;
  double mFactor = 1;             // of the sample rate
  double mJitter = 0, mGate = 0;  // 0 to 1
  WetMix mMix;

  double mHeldFrames = 0;
  double mHeldLeft = 0, mHeldRight = 0;
  Random mRandom;
  RunOut mOver[2];  // to another number of bits
};
