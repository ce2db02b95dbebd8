#pragma once

#include <span>

#include "support/dsp/sinc_table.h"
#include "support/sample_buffer.h"

// How a sample goes on where it ends: back again, or in a loop that was made to be one, at the other end.
struct SampleEnds {
  int first = 0;  // frame of the loop's start
  bool goesRound = false;
  bool comesRound = false;  // before the start, too

  int Inside(int frame, int count) const;
};

// A sample as it sounds at one speed: clean between its frames, and without what lies above hearing then.
class SampleView {
 public:
  // `speed` is in frames of the sample for each that is heard.
  SampleView(const SampleBuffer& sample, double speed);
  SampleView(const float* left, const float* right, int frames, std::span<const SampleOctave> octaves,
             double speed);

  SampleEnds ends;

  bool IsStereo() const { return mRight != mLeft; }
  // [first, end) are the places that need no look at the ends.
  double First() const { return SampleSinc::kReach * mStep; }
  double End() const { return mCount - (SampleSinc::kReach + 1) * mStep; }
  void Read(double place, float& left, float& right) const {
    if (!(place >= First() && place < End())) return ReadNearEnd(place, left, right);
    const double there = place * mShare;
    const int frame = static_cast<int>(there);
    float weights[SampleSinc::kTaps];
    mSinc.Weights(there - frame, weights);
    const int at = frame - SampleSinc::kReach + 1;
    left = SampleSinc::Sum(mLeft + at, weights);
    right = IsStereo() ? SampleSinc::Sum(mRight + at, weights) : left;
  }

 private:
  void ReadNearEnd(double place, float& left, float& right) const;

  const SampleSinc& mSinc;
  const int mCount;
  const float *const mFirstLeft, *const mFirstRight;  // with all octaves
  const float *mLeft, *mRight;
  double mStep = 1, mShare = 1;  // frames of the sample for one that is read
};
