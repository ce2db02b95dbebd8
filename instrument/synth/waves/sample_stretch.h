#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "support/dsp/wave_matcher.h"
#include "support/sample_view.h"

// The frames of a sample as they follow each other, forwards or backwards, and beyond its ends.
struct SampleFrames {
  const float *left, *right;  // null for mono
  int count;
  SampleEnds ends;
  bool loops = false;  // what lies beyond an end is never to be heard
  bool backwards = false;

  // The way there and back from the places of the sample.
  double Turned(double place) const { return backwards ? count - 1 - place : place; }
  float Frame(const float* channel, int64_t frame) const {
    const auto place = static_cast<int>(backwards ? count - 1 - frame : frame);
    return channel[place >= 0 && place < count ? place : ends.Inside(place, count)];
  }
  bool IsPlain(int64_t first, int64_t end) const { return !backwards && first >= 0 && end <= count; }
};

// Reads a sample at one speed while its place moves at another, so that time can bend and the pitch stays.
// The sound is cut into grains of 20 ms; each new one starts near its place, where it fits best to the last.
class SamplePlaybackStretch {
 public:
  struct Positions {
    double posA, posB, fade;  // 0 to 1, from A to B
  };

  void Reset() { mStarted = false; }
  bool IsRunning() const { return mStarted; }
  // The place leaps, as at the end of a loop: the next frame goes on there, with the same wave. Otherwise it
  // may move as fast as it likes, and each new grain begins where it is by then.
  void Leap() { mLeaps = true; }

  // The next frame. `rate` is the speed of reading, in frames of the sample.
  Positions Advance(double position, double rate, double sourceRate, SampleFrames sample) {
    const double grain = std::clamp(0.02 * sourceRate, 16.0, 8192.0), direction = rate < 0 ? -1 : 1;
    sample.backwards = direction < 0;
    const auto find = [&](double target, double now) {
      return sample.Turned(FindStart(sample, sample.Turned(target), sample.Turned(now), grain));
    };
    const bool goesOn = mStarted && direction == mDirection;
    if (!goesOn || (mLeaps && mElapsed > 0.5 * grain)) {  // in tiny loops the next grain is soon enough
      mB = goesOn ? find(position, mB + mElapsed * direction) : position;
      mA = mB - direction * grain;
      mElapsed = 0;
      mStarted = true;
      mDirection = direction;
    }
    mLeaps = false;
    if (mElapsed >= grain) {
      mElapsed = std::fmod(mElapsed, grain);
      mA = mB;
      mB = find(position - mElapsed * direction, mA + grain * direction);
    }
    const double u = std::clamp(mElapsed / grain, 0.0, 1.0);
    const Positions result{mA + (grain + mElapsed) * direction, mB + mElapsed * direction,
                           u * u * (3 - 2 * u)};
    mElapsed += std::fabs(rate);
    return result;
  }

 private:
  // Where around `target` the sound goes on like the last grain, which is at `now`.
  static double FindStart(const SampleFrames& sample, double target, double now, double grain) {
    constexpr int kCoarse = 64, kFine = 256;  // points that are compared
    if (!(std::fabs(target) < 1e9 && std::fabs(now) < 1e9)) return target;
    // This grain and the next one fade while they are heard.
    const double last = sample.count - 3 * grain;
    if (sample.loops && last > 3 * grain) target = std::min(target, last);
    const auto reference = static_cast<int64_t>(std::floor(now));
    const double fraction = now - static_cast<double>(reference), radius = 0.65 * grain;
    const auto low = static_cast<int64_t>(std::ceil(target - radius - fraction));
    const auto high = static_cast<int64_t>(std::floor(target + radius - fraction));
    const auto bias = [&](int64_t place) {  // of equal places the nearest
      return 0.002 * std::fabs(static_cast<double>(place) + fraction - target) / radius;
    };
    const int stride = std::max(static_cast<int>(grain) / kCoarse, 1);
    const WaveMatcher<kCoarse, SampleFrames> coarse(sample, reference, stride, 0);
    auto found = coarse.Best(low, high, bias);
    // Very low tones have a longer period. Hits, which are like nothing else, keep their time.
    const auto further = static_cast<int64_t>(0.3 * grain);
    for (const int64_t first : {low - further, high}) {
      if (found.likeness > 0.99) break;
      const auto place = coarse.Best(first, first + further, bias);
      if (place.likeness > std::max(found.likeness, 0.9)) found = place;
    }
    const int64_t near = found.frame;
    const WaveMatcher<kFine, SampleFrames> fine(sample, reference,
                                                std::max(static_cast<int>(grain) / kFine, 1), 7);
    const int64_t best = fine.Best(near - stride, near + stride, bias).frame;
    return static_cast<double>(best) + fraction + fine.Between(best);
  }

  bool mStarted = false, mLeaps = false;
  double mA = 0, mB = 0, mElapsed = 0, mDirection = 1;
};
