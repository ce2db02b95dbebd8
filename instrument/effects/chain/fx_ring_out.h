#pragma once

#include <algorithm>

#include "instrument/effects/tail.h"

// Whether the pedals of one block still ring after the block itself has fallen silent: until nothing has come
// out of them for as long as an echo may take to return.
class FXRingOut {
 public:
  void Sound() { *this = FXRingOut(true); }
  // A slice in which nothing came in. `peak`: the loudest that came out lately. While others sound in the
  // same pedals, that tells nothing: the block stays for as long as its own echoes can last, then it hands
  // over its part.
  void Silence(double peak, double seconds, const FXTail& tail, bool othersSound = false) {
    mSilent += seconds;
    mQuiet = peak > kInaudible ? 0 : mQuiet + seconds;
    if (mLeaving > 0 || (othersSound && mSilent > tail.Seconds() + kLeastSpan)) mLeaving += seconds;
    if (mQuiet > tail.echoSpan + tail.memory + kLeastSpan || mLeaving > 2 * kHandOver) mRings = false;
  }
  bool Rings() const { return mRings; }
  double Level() const { return std::clamp(1 - mLeaving / kHandOver, 0.0, 1.0); }

  FXRingOut() = default;

 private:
  explicit FXRingOut(bool rings) : mRings(rings) {}

  static constexpr double kInaudible = 1e-5;
  static constexpr double kLeastSpan = 0.1;  // seconds: short delays remember a sound too
  static constexpr double kHandOver = 0.1;   // seconds; as long again until all have followed
  bool mRings = false;
  double mSilent = 0, mQuiet = 0, mLeaving = 0;  // seconds
};
