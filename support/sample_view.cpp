/*
 * Reads a sample at places between its frames. The constructor picks the octave that suits the
 * speed, once; Read deals with the middle of the sample and passes places near the ends to
 * ReadNearEnd, which asks SampleEnds where each frame it needs is to come from.
 */
#include "support/sample_view.h"

#include <algorithm>
#include <cmath>

// Needs `count` above 0 and, for a loop, `first` below `count`. With 100 frames and a loop from
// 20, frame 105 becomes 25 and, if it comes round, 18 becomes 98.
int SampleEnds::Inside(int frame, int count) const {
  const int length = count - first;
  if (goesRound && frame >= count) frame = first + (frame - first) % length;
  if (comesRound && frame < first) frame = count - 1 - (first - 1 - frame) % length;
  // What is still outside is mirrored without repeating the end frame: of 100 frames, -3 becomes 3
  // and 102 becomes 96. The clamp catches what lies further out than one reflection.
  if (frame < 0) frame = -frame;
  if (frame >= count) frame = 2 * (count - 1) - frame;
  return std::clamp(frame, 0, count - 1);
}

// A right channel of another length is ignored. The view keeps pointers, so the sample has to
// outlive it.
SampleView::SampleView(const SampleBuffer& sample, double speed)
    : SampleView(sample.left.data(),
                 sample.right.size() == sample.left.size() ? sample.right.data() : nullptr,
                 static_cast<int>(sample.left.size()), sample.octaves, speed) {}

SampleView::SampleView(const float* left, const float* right, int frames,
                       std::span<const SampleOctave> octaveRows, double speed)
    : mSinc(GetSampleSinc()),
      mCount(frames),
      mFirstLeft(left),
      mFirstRight(right ? right : left),
      mLeft(mFirstLeft),
      mRight(mFirstRight) {
  // Speed 1.5 gives ilogb(2.12) = 1 octave, and speed 3 gives ilogb(4.24) = 2, if there are so
  // many.
  if (octaveRows.empty() || std::fabs(speed) < 1.4) return;
  // Another octave less from half an octave up: sooner, and a key would be duller than its neighbour.
  const int octaves = std::clamp(std::ilogb(std::max(std::fabs(speed), 1e-3) * 1.4142136), 0,
                                 static_cast<int>(octaveRows.size()));
  if (octaves == 0) return;
  const SampleOctave& octave = octaveRows[octaves - 1];
  // Asked before mLeft changes, because IsStereo compares the two pointers.
  const bool stereo = IsStereo();
  mLeft = octave.left.data();
  mRight = stereo ? octave.right.data() : mLeft;
  // Two halvings make a step of 4 frames; cycles have none and keep a step of 1.
  mStep = std::ldexp(1, octave.halvings);
  mShare = 1 / mStep;
}

// Whether frames can be counted there: not where the place isn't a number.
static bool IsPlace(double place) {
  // NaN fails both comparisons, and the limits keep the later cast to int in range.
  return place >= -1e9 && place <= 1e9;
}

void SampleView::ReadNearEnd(double place, float& left, float& right) const {
  left = right = 0;
  if (!IsPlace(place)) return;
  const double floor = std::floor(place);
  const int frame = static_cast<int>(floor) - SampleSinc::kReach + 1;
  float weights[SampleSinc::kTaps];
  mSinc.Weights(place - floor, weights);
  // Octaves that are shorter have no frame where the other end goes on.
  const bool whole = mStep == 1;
  // Shortened octaves give way to the full sample here, so mCount and the loop's start fit the
  // data. Filtered cycles have full length and are read themselves.
  const float* const l = whole ? mLeft : mFirstLeft;
  const float* const r = !IsStereo() ? nullptr : whole ? mRight : mFirstRight;
  for (int i = 0; i < SampleSinc::kTaps; ++i) {
    const int inside = ends.Inside(frame + i, mCount);
    left += weights[i] * l[inside];
    if (r) right += weights[i] * r[inside];
  }
  if (!r) right = left;
}
