#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/units/glide.h"
#include "instrument/effects/units/run_out.h"
#include "instrument/effects/units/wait.h"
#include "support/dsp/fine_shaper.h"

// Four shapes that bend a driven signal, then tone and volume.
class FXDistortion : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;

  bool IsLate() const override { return mIsHeard || mStaysLate; }
  void StayLate() override { mStaysLate = true; }
  void JoinSound() override;

 private:
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void Bend(double* left, double* right, int frames);
  bool Moves() const;
  void FollowTone(double tone);
  template <class Curve>
  void RenderCurve(double* left, double* right, int frames, Curve curve);

  struct Channel {
    FineShaper shaper;
    double tone = 0;    // low-pass
    double output = 0;  // behind the DC blocker: a bias leaves a constant part
  };

  int mType = 0;
  bool mOtherShape = false;  // than in the last frame
  SoftGlide mDrive, mBias, mTone{1}, mVolume{1}, mMix;
  bool mResting = true;  // nothing was heard lately: the memories are to begin where silence would hold them
  bool mHasHeard = false;  // something came in before it began
  bool mIsHeard = false, mStaysLate = false;
  Wait mWait;                        // of the plain sound for the bent one
  double mGain = 1;                  // of the drive
  double mToned = 1, mKeep = 0.999;  // parts for each frame, of the tone's filter and the DC blocker
  Channel mLeft, mRight;
  RunOut mOver[2];  // to another shape
};
