/*
 * Finds places in a sample where it rises through zero, so that loop points don't click. Callers
 * speak in times, which BendSampleTime turns into places in the sample and UnbendSampleTime turns
 * back. SnapLoopToZero moves a loop's two ends and keeps them apart; GetNearestZeroCrossing
 * searches the whole sample for one time, using the peaks to pass over stretches without a
 * crossing. Both judge by the left channel alone.
 */
#include "instrument/synth/waves/sample_loop.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kReach = 8192;       // frames in which a crossing counts as near
constexpr double kLeastLoop = 32;  // frames

// Keeps both halves of the bent time wider than zero, since BendSampleTime divides by them.
double Width(double pulseWidth) {
  return std::clamp(pulseWidth, 0.05, 0.95);
}

// The nearest rising crossing, as a time; searches from `first` on.
double Snap(const std::vector<float>& s, double time, double pulseWidth, int first) {
  const int count = static_cast<int>(s.size());
  const int center =
      std::clamp(static_cast<int>(BendSampleTime(time, pulseWidth) * (count - 1)), first, count - 1);
  const auto crosses = [&](int k) { return k >= first && k < count - 1 && s[k] <= 0 && s[k + 1] > 0; };
  // Steps outwards from the centre, looking to the right first, so the right one wins between
  // equals.
  for (int i = 0; i < std::min(count, kReach); ++i) {
    const int k = crosses(center + i) ? center + i : center - i - 1;
    if (!crosses(k)) continue;
    // Where the line between the two frames meets zero: -0.25 and 0.75 give k + 0.25. The divisor
    // is above 0 for any crossing.
    const double place = (k - s[k] / (s[k + 1] - s[k])) / (count - 1);
    return UnbendSampleTime(std::clamp(place, 0.0, 1.0), pulseWidth);
  }
  // Without a crossing in reach the time stays as it was.
  return time;
}

}  // namespace

namespace {

// The first or last frame from `first` to end - 1 after which the sample rises through zero; -1: there is
// none. Stretches that stay on one side are passed over at once.
int64_t FindRise(const SampleBuffer& sample, int64_t first, int64_t end, bool last) {
  constexpr int64_t kFew = 64;
  const std::vector<float>& s = sample.left;
  first = std::max<int64_t>(first, 0);
  end = std::min(end, static_cast<int64_t>(s.size()) - 1);
  if (first >= end) return -1;
  if (end - first <= kFew) {
    for (int64_t i = 0; i < end - first; ++i) {
      const int64_t k = last ? end - 1 - i : first + i;
      if (s[k] <= 0 && s[k + 1] > 0) return k;
    }
    return -1;
  }
  float low = 0, high = 0;
  // Includes the frame at end, because a rise after end - 1 lands there.
  sample.peaks.Range(s, static_cast<int>(first), static_cast<int>(end + 1), low, high);
  if (low > 0 || high <= 0) return -1;
  const int64_t middle = (first + end) / 2;
  // Tries the half on the wanted side first, so its hit is already the outermost one and the other
  // half can be left out.
  const int64_t found = last ? FindRise(sample, middle, end, last) : FindRise(sample, first, middle, last);
  if (found >= 0) return found;
  return last ? FindRise(sample, first, middle, last) : FindRise(sample, middle, end, last);
}

}  // namespace

double PitchOfSample(double baseNote) {
  // In Hz, from note numbers: 69 gives 440, 57 gives 220.
  return 440 * std::exp2((baseNote - 69) / 12);
}

double GetNearestZeroCrossing(const SampleBuffer& sample, double time, double pulseWidth) {
  const auto count = static_cast<int64_t>(sample.left.size());
  if (count < 2) return time;
  const int64_t last = count - 1;
  const int64_t from = std::clamp(
      static_cast<int64_t>(BendSampleTime(time, pulseWidth) * static_cast<double>(last)), int64_t{0}, last);
  int64_t found = -1;
  // Searches rings on both sides: 0 to 64 frames away, then 64 to 128, then 128 to 256. The first
  // ring with a hit holds the nearest crossing, and on a tie the earlier one is taken.
  for (int64_t reach = 64, near = 0; found < 0 && near < count; near = reach, reach *= 2) {
    const int64_t after = FindRise(sample, from + near, from + reach, false);
    const int64_t before = FindRise(sample, from - reach, from - near, true);
    found = after >= 0 && (before < 0 || after - from < from - before) ? after : before;
  }
  if (found < 0) return from < count / 2 ? 0 : 1;
  const float a = sample.left[found], b = sample.left[found + 1];
  double place = static_cast<double>(found) + static_cast<double>(-a / (b - a));
  const double way = std::fabs(place - static_cast<double>(from));
  // An end of the sample that is closer than the crossing wins: from frame 100 with the crossing
  // at 400, the place becomes 0.
  if (way > static_cast<double>(std::min(from, last - from)))
    place = from < last - from ? 0 : static_cast<double>(last);
  return UnbendSampleTime(std::clamp(place / static_cast<double>(last), 0.0, 1.0), pulseWidth);
}

double UnbendSampleTime(double place, double pulseWidth) {
  const double w = Width(pulseWidth);
  return place < 0.5 ? 2 * place * w : w + (1 - w) * 2 * (place - 0.5);
}

double BendSampleTime(double time, double pulseWidth) {
  // The pulse width is the time at which the middle of the sample is reached: with 0.25, time 0.25
  // gives place 0.5 and time 0.625 gives 0.75.
  const double w = Width(pulseWidth), t = std::clamp(time, 0.0, 1.0);
  return t < w ? 0.5 * t / w : 0.5 + 0.5 * (t - w) / (1 - w);
}

SampleLoop SnapLoopToZero(const SampleBuffer& sample, SampleLoop loop, double pulseWidth, double period) {
  const int count = static_cast<int>(sample.left.size());
  if (count < 2) return loop;
  if (loop.end < loop.start) std::swap(loop.start, loop.end);
  // The loop's least length in frames: one period, but no more than half the sample; below 32 it
  // is 32.
  const double least = period < kLeastLoop ? kLeastLoop : std::min(period, count / 2.0);
  const double share = least / (count - 1);
  loop.start = Snap(sample.left, loop.start, pulseWidth, 0);
  // The least length is a share of the sample, so it is added to the start's place, not its time.
  // The start is snapped first because the earliest end depends on it.
  const double earliest = share + BendSampleTime(loop.start, pulseWidth);
  const double end = std::max(loop.end, UnbendSampleTime(std::clamp(earliest, 0.0, 1.0), pulseWidth));
  loop.end = Snap(sample.left, end, pulseWidth, static_cast<int>(earliest * (count - 1)));
  if (loop.end < loop.start + share) {
    loop.end = std::min(loop.start + share, 1.0);
    if (loop.end == 1) loop.start = std::max(loop.end - share, 0.0);
  }
  return loop;
}
