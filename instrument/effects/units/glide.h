#pragma once

#include <algorithm>

// A value that takes a few milliseconds to arrive, so that a knob or an LFO doesn't click. It sets off as it
// moves already, and arrives flat: a corner in a level would tick under a deep bass.
class Glide {
 public:
  explicit Glide(double value = 0) : mValue(value), mTarget(value) {}

  void To(double target) {
    if (target == mTarget) return;
    const double rest = Rest(), slope = rest * (3 * mCube * rest - 2 * mSquare), way = mValue - target;
    mSquare = 3 * way + slope;
    mCube = 2 * way + slope;
    mTarget = target;
    mLeft = kFrames;
  }
  void Arrive() {
    mValue = mTarget;
    mLeft = 0;
  }

  bool Moving() const { return mLeft > 0; }
  int FramesLeft() const { return mLeft; }
  double Value() const { return mValue; }
  double Target() const { return mTarget; }
  double Next() {
    if (mLeft > 0) {
      --mLeft;
      const double rest = Rest();
      mValue = mTarget + rest * rest * (mSquare - rest * mCube);
    }
    return mValue;
  }

 private:
  static constexpr int kFrames = 256;
  double Rest() const { return mLeft * (1. / kFrames); }  // of the way, from 1 to 0

  double mValue, mTarget;
  double mSquare = 0, mCube = 0;  // what is missing, as a polynomial of the rest
  int mLeft = 0;
};

// The same without corners: a tenth of the way each frame to a target that glides itself. For values whose
// steps would buzz, such as a cutoff that an LFO turns.
class SoftGlide {
 public:
  explicit SoftGlide(double value = 0) : mGoal(value), mValue(value) {}

  void To(double target) {
    mGoal.To(target);
    mMoving = true;
  }
  void Arrive() {
    mGoal.Arrive();
    mValue = mGoal.Value();
    mMoving = false;
  }

  bool Moving() const { return mMoving; }
  double Value() const { return mValue; }
  double Next() {
    if (!mMoving) return mValue;
    const double before = mValue;
    mValue += 0.1 * (mGoal.Next() - mValue);
    mMoving = mGoal.Moving() || mValue != before;
    return mValue;
  }

 private:
  Glide mGoal;
  double mValue;
  bool mMoving = false;
};

// How much of the effect replaces the dry sound.
class WetMix {
 public:
  void SetPercent(double percent) { mAmount.To(percent / 100); }
  void Arrive() { mAmount.Arrive(); }
  bool IsOpen() const { return mAmount.Target() >= 0.001; }
  int FramesLeft() const { return mAmount.FramesLeft(); }  // until it is where it was set

  // How many of the next frames need the effect; during the others it rests. What it remembers then doesn't
  // depend on how the sound is cut into slices.
  int FramesNeeded(int frames) const { return IsOpen() ? frames : std::min(frames, mAmount.FramesLeft()); }

  void Apply(double* left, double* right, const double* wetLeft, const double* wetRight, int frames) {
    int i = 0;
    for (; i < frames && mAmount.Moving(); ++i) {
      const double wet = mAmount.Next();
      left[i] = (1 - wet) * left[i] + wet * wetLeft[i];
      right[i] = (1 - wet) * right[i] + wet * wetRight[i];
    }
    const double wet = mAmount.Value(), dry = 1 - wet;
    if (wet == 0) return;
    for (; i < frames; ++i) {
      left[i] = dry * left[i] + wet * wetLeft[i];
      right[i] = dry * right[i] + wet * wetRight[i];
    }
  }

 private:
  Glide mAmount;
};
