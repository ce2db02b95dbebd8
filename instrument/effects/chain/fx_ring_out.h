#pragma once

#include "instrument/effects/tail.h"

// How long the pedals of one block go on after the block itself has fallen silent: until their tails should
// be over, and longer after a loud sound; then they fade. So even echoes that repeat for ever come to an end,
// and the instrument can rest.
class FXRingOut {
 public:
  // A slice of the block's own sound, with the largest |left| + |right| in it. `tail` is that of its pedals.
  void Sound(double peak, double seconds, const FXTail& tail);
  void Silence(double seconds, const FXTail& tail);
  void Stop() { *this = {}; }

  // 1 while it sounds or rings, then falling; 0 when nothing is left to play.
  double Level() const { return mLevel; }

 private:
  double mLevel = 0;
  double mHold = 0;      // seconds until it fades
  double mSilent = 0;    // seconds since the last sound
  double mFollower = 0;  // how loud it was lately
};
