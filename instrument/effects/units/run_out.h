#pragma once

#include <algorithm>
#include <cmath>

// Leads over where a sound jumps, as when a switch is turned: the distance to the old one runs out within
// 10 ms, and so does its other direction.
class RunOut {
 public:
  void SetSampleRate(double sampleRate) { mLongest = std::max(2, static_cast<int>(0.01 * sampleRate)); }
  void Clear() {
    mJumps = false;
    mPlayed = mLength = mLongest;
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
    // Going on like a high tone for long, it would become a low and louder one.
    const double most = 4 * std::max({std::abs(mBefore), std::abs(mLast), std::abs(x)});
    const double frames = most / std::max(std::abs(before - step), 1e-12);
    mLength = static_cast<int>(std::clamp(frames, std::max(0.05 * mLongest, 2.0), 1.0 * mLongest));
    mDistance = mLast + before - x;
    mSlope = std::clamp((before - step) * mLength, -most, most);
  }

  int mLongest = 480, mLength = 480, mPlayed = 480;  // frames
  double mDistance = 0, mSlope = 0;
  double mBefore = 0, mLast = 0;  // as they were heard
  bool mJumps = false;
};
