#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/synth/piece.h"
#include "instrument/synth/row_math.h"

// A value during a piece: one for all frames, or one for each. What is marked here is called dozens of times
// for each voice and piece; optimised as a whole, the program would leave it out of line.
struct ModValue {
  float value = 0;
  const float* row = nullptr;

  [[gnu::always_inline]] float At(int frame) const { return row ? row[frame] : value; }
  // The same from a later frame on.
  [[gnu::always_inline]] ModValue From(int frame) const { return {value, row ? row + frame : nullptr}; }
};

// A knob's value on its way to a new place, in a line.
class ParamRamp {
 public:
  void Jump(double value) {
    mValue = mTarget = value;
    mRemaining = 0;
  }
  void Glide(double target, int frames) {
    if (target == mTarget) return;
    mTarget = target;
    mRemaining = std::max(frames, 1);
    mStep = (target - mValue) / mRemaining;
  }
  double Value() const { return mValue; }

  ModValue Next(Row& row, int n) {
    if (mRemaining == 0) return {static_cast<float>(mValue)};
    const int moving = std::min(mRemaining, n);
    Rows().Line(row, mValue, mStep, moving);
    mRemaining -= moving;
    mValue = mRemaining ? mValue + moving * mStep : mTarget;
    for (int i = moving - (mRemaining == 0); i < n; ++i) row[i] = static_cast<float>(mValue);
    return {static_cast<float>(mValue), row};
  }

 private:
  double mValue = 0, mTarget = 0, mStep = 0;
  int mRemaining = 0;
};

// Follows its target by a part of the way with each frame. The first target is taken as it is.
class Follower {
 public:
  void Reset() { mSet = false; }
  void Jump(double value) {
    mValue = static_cast<float>(value);
    mSet = true;
  }
  float Value() const { return mValue; }

  // Follows a row in place.
  void Follow(float* row, float keep, int n) {
    if (!mSet) Jump(row[0]);
    mValue = Rows().Smooth(row, mValue, keep, n);
  }
  // `keep` is what remains of the distance after one frame.
  ModValue Next(const ModValue& target, float keep, Row& row, int n) {
    if (!mSet) Jump(target.At(0));
    if (target.row) {
      Rows().Copy(row, target.row, n);
      Follow(row, keep, n);
      return {mValue, row};
    }
    if (std::fabs(mValue - target.value) < 1e-6f) {
      mValue = target.value;
      return {mValue};
    }
    Rows().Fall(row, target.value, mValue - target.value, keep, n);
    mValue = row[n - 1];
    return {mValue, row};
  }

 private:
  float mValue = 0;
  bool mSet = false;
};

// Two followers in a row. It sets off and arrives without a kink, so not even a leap can be heard as such.
class SoftFollower {
 public:
  void Reset() {
    mFirst.Reset();
    mSecond.Reset();
  }
  void Jump(double value) {
    mFirst.Jump(value);
    mSecond.Jump(value);
  }
  // Moves on from a place that lies elsewhere by as much.
  void Shift(double by) {
    mFirst.Jump(mFirst.Value() + by);
    mSecond.Jump(mSecond.Value() + by);
  }
  ModValue Next(const ModValue& target, float keep, Row& row, int n) {
    Row between;
    return mSecond.Next(mFirst.Next(target, keep, between, n), keep, row, n);
  }

 private:
  Follower mFirst, mSecond;
};

// For what moves in short lines: how far it goes with each of the next n frames when its last step was `step`
// and `way` is the part of the way to be made. It sets off and arrives softly.
inline float SoftStep(float value, float step, float target, float way, int n) {
  const float distance = target - value, wanted = way * distance / static_cast<float>(n);
  if (std::fabs(distance) < 1e-5f && std::fabs(step) < 1e-6f) return distance / static_cast<float>(n);
  return 0.5f * (step + wanted);
}

// Controls added up, or multiplied: one number as long as none of them moves.
class ControlSum {
 public:
  ControlSum(Row& row, int n) : mRow(row), mFrames(n) {}

  [[gnu::always_inline]] void Add(const ModValue& c, float factor = 1) {
    if (!c.row) {
      mValue += factor * c.value;
    } else if (mMoves) {
      Rows().AddScaled(mRow, c.row, factor, mFrames);
    } else {
      Rows().Set(mRow, std::exchange(mValue, 0), c.row, factor, mFrames);
      mMoves = true;
    }
  }
  [[gnu::always_inline]] void AddProduct(const ModValue& a, const ModValue& b, float factor = 1) {
    if (!a.row) return Add(b, factor * a.value);
    if (!b.row) return Add(a, factor * b.value);
    Move();
    Rows().AddProduct(mRow, a.row, b.row, factor, mFrames);
  }
  [[gnu::always_inline]] ModValue Result() {
    if (!mMoves) return {mValue};
    if (mValue != 0) Rows().AddConstant(mRow, mValue, mFrames);
    mValue = 0;
    return {0, mRow};
  }
  [[gnu::always_inline]] ModValue Limited(float low, float high) {
    if (!mMoves) return {std::clamp(mValue, low, high)};
    Result();
    Rows().Clamp(mRow, low, high, mFrames);
    return {0, mRow};
  }
  // For those who need a row in any case.
  [[gnu::always_inline]] float* AsRow() {
    Move();
    Result();
    return mRow;
  }

 private:
  [[gnu::always_inline]] void Move() {
    if (!mMoves) Rows().Fill(mRow, std::exchange(mValue, 0), mFrames);
    mMoves = true;
  }
  Row& mRow;
  int mFrames;
  float mValue = 0;
  bool mMoves = false;
};

class ControlProduct {
 public:
  ControlProduct(Row& row, int n) : mRow(row), mFrames(n) {}

  [[gnu::always_inline]] void Times(const ModValue& c) {
    if (!c.row) {
      mFactor *= c.value;
    } else if (mMoves) {
      Rows().Multiply(mRow, c.row, mFrames);
    } else {
      if (c.row != mRow.v) Rows().Copy(mRow, c.row, mFrames);
      mMoves = true;
    }
  }
  [[gnu::always_inline]] ModValue Result() {
    if (!mMoves) return {mFactor};
    if (mFactor != 1) Rows().Scale(mRow, mFactor, mFrames);
    mFactor = 1;
    return {0, mRow};
  }

 private:
  Row& mRow;
  int mFrames;
  float mFactor = 1;
  bool mMoves = false;
};

// Writes a control as a row, unless it is one.
[[gnu::always_inline]] inline const float* AsRow(const ModValue& c, Row& row, int n) {
  if (c.row) return c.row;
  Rows().Fill(row, c.value, n);
  return row;
}
