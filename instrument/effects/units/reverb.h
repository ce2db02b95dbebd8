#pragma once

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/tail.h"
#include "instrument/effects/units/echo_mix.h"
#include "instrument/effects/units/glide.h"
#include "instrument/effects/units/run_out.h"
#include "support/dsp/delay_line.h"
#include "support/random.h"

// A room: pre-delay, four diffusers, eight combs a side whose lengths wander, four all-passes a side.
//
// It works in slices of up to 64 frames, comb by comb. What changes slowly does so every 64 frames, counted
// from the last reset, so that the result doesn't depend on the slices it is asked for.
class FXReverb : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;
  static FXTail Tail(const double* values, double tempo);
  enum Type { kHall, kRoom, kPlate, kSpring, kShimmer };

  void PrepareForRender() override;

 private:
  static constexpr int kSlice = DelayLine::kRun;
  static constexpr int kRow = kSlice + DelayLine::kSpare;  // rows of a slice, with room for a last lane
  static constexpr int kCombs = 16;                        // 8 left, 8 right
  static constexpr int kAllPasses = 4;                     // a side
  static constexpr int kDiffusers = 4;

  // Lengths glide when the room changes its size, and keep what they hold.
  struct Comb {
    DelayLine line;
    int delay = 10;
    double length = 10, wanted = 10;  // frames; the delay follows, and sweeps make up for the rest
  };
  struct AllPass {
    DelayLine line;
    double delay = 1, wanted = 1;  // frames
    double step = 0;               // of the delay in each frame until the next tick
  };
  // One of eight slow random walks, from -1 to 1.
  struct Wanderer {
    double phase = 0, target = 0, smooth1 = 0, smooth2 = 0;
  };
  // Plays what goes in slower, in two cross-faded windows.
  struct Shifter {
    DelayLine line;
    double phase = 0;
    double Process(double input, double sampleRate);
  };
  struct Coefficients {
    double feedback = 0, damping = 0, diffusion = 0, depth = 0;
  };
  struct Room;  // the sound itself, in reverb.cpp

  void Prepare(double sampleRate) override;
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;

  void MeasureRoom(double size, double typeSize);  // the wanted lengths
  void EnterRoom();
  void ChangeRoom();
  void UpdateCoefficients();
  double Glided(double length, double wanted) const;
  void Tick();
  void RenderSlice(double* left, double* right, int frames);
  void RenderSliceWide(double* left, double* right, int frames);  // the same with AVX2

  // As the parameters say.
  double mDecay = 2;  // seconds
  double mSize = 1;
  int mType = kHall;
  double mDamping = 0.5, mDiffusion = 0.5;
  double mSpeed = 0.5, mDepth = 0.1;
  double mPreDelay = 0;  // seconds
  Glide mWidth{1};
  EchoMix mMix;

  DelayLine mPreDelayLine;
  // Another pre-delay is faded in: to move there would bend the pitch of everything on its way.
  static constexpr int kRetime = 1024;          // frames
  double mPreDelayed = 0, mPreDelayedNext = 0;  // seconds
  int mRetimed = kRetime;
  AllPass mDiffusers[kDiffusers];
  Comb mCombs[kCombs];
  AllPass mAllPasses[2][kAllPasses];
  Shifter mShifters[2];
  double mDamped[kCombs] = {};  // low-pass in each comb
  struct {
    double low = 0, slow = 0;
  } mSpring[2];
  double mSpringLow = 0, mSpringSlow = 0;  // the parts that they go in each frame

  Coefficients mNow, mWanted;
  double mDiffusionFrom = 0;  // at the last tick; now it goes where mNow says
  int mTickLeft = 0;          // frames
  Wanderer mWanderers[8];
  double mWalk = 0, mWalkSmoothing = 0;  // per tick
  double mSweepRange = 0;                // frames, at full depth
  int mFurthestSweep = 0;                // frames, with what a length glides within a tick
  // Frames that the walks add to each comb's delay, at the last tick and at the next one.
  double mSweep[kCombs] = {}, mSweepEnd[kCombs] = {};
  int mCombRun = 8;  // frames that every comb can give before it hears the first of them
  Random mRandom;

  // A new room begins in silence. The sound of the old one ends within a few milliseconds instead of at once.
  RunOut mOld[2];
};
