#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/tail.h"
#include "instrument/effects/units/glide.h"

// Turns both channels down by the louder one. No knee, no make-up gain.
class FXCompressor : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;
  static FXTail Tail(const double* values, double tempo);

 private:
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void Recalc();

  Glide mThreshold;  // as a power of two
  Glide mSlope;      // powers of two of gain lost for each one above the threshold, 0 to 1
  double mAttackMs = 10, mReleaseMs = 100;
  double mAttack = 0, mRelease = 0;  // what a frame leaves of the envelope
  WetMix mMix;
  double mEnvelope = 0;
};
