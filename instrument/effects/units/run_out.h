#pragma once

#include <algorithm>
#include <cmath>

// Leads over where a sound jumps, as when a switch is turned: the distance to the old one runs out within
// 10 ms, and so does its other direction.
class RunOut {
 public:
  void SetSampleRate(double sampleRate) { mLength = std::max(2, static_cast<int>(0.01 * sampleRate)); }
  void Clear() {
    mJumps = false;
    mPlayed = mLength;
    mBefore = mLast = 0;
  }

  void Jump() { mJumps = true; }  // the next frame doesn't follow from the last
  bool IsActive() const { return mJumps || mPlayed < mLength; }

  // Frame by frame nobody knows where the new sound is heading: it then counts as going on like the old one.
  // So `looksAhead` gives a smoother start, but one that depends on how the sound is cut into slices.
  void Lead(double* row, int frames, bool looksAhead) {
    if (mJumps) Begin(row[0], looksAhead && frames > 1 ? row[1] - row[0] : mLast - mBefore);
    int i = 0;
    for (; i < frames && IsActive(); ++i) row[i] += Next();
    mBefore = frames > 1 ? row[frames - 2] : mLast;
    mLast = row[frames - 1];
  }

 private:
  double Next() {
    const double s = static_cast<double>(mPlayed++) / mLength;
    return (1 - s) * (1 - s) * ((1 + 2 * s) * mDistance + s * mSlope);
  }
  // A cubic that ends flat at zero.
  void Begin(double x, double step) {
    mJumps = false;
    mPlayed = 0;
    const double before = mLast - mBefore;
    const double most = 2 * std::max({std::abs(mBefore), std::abs(mLast), std::abs(x)});
    mDistance = mLast + before - x;
    mSlope = std::clamp((before - step) * mLength, -most, most);
  }

  int mLength = 480, mPlayed = 480;
  double mDistance = 0, mSlope = 0;
  double mBefore = 0, mLast = 0;  // as they were heard
  bool mJumps = false;
};
