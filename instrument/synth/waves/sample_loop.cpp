#include "instrument/synth/waves/sample_loop.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kReach = 8192;       // frames in which a crossing counts as near
constexpr double kLeastLoop = 32;  // frames

double Width(double pulseWidth) {
  return std::clamp(pulseWidth, 0.05, 0.95);
}
double UnbendSampleTime(double place, double pulseWidth) {
  const double w = Width(pulseWidth);
  return place < 0.5 ? 2 * place * w : w + (1 - w) * 2 * (place - 0.5);
}

// The nearest rising crossing, as a time; searches from `first` on.
double Snap(const std::vector<float>& s, double time, double pulseWidth, int first) {
  const int count = static_cast<int>(s.size());
  const int center =
      std::clamp(static_cast<int>(BendSampleTime(time, pulseWidth) * (count - 1)), first, count - 1);
  const auto crosses = [&](int k) { return k >= first && k < count - 1 && s[k] <= 0 && s[k + 1] > 0; };
  for (int i = 0; i < std::min(count, kReach); ++i) {
    const int k = crosses(center + i) ? center + i : center - i - 1;
    if (!crosses(k)) continue;
    const double place = (k - s[k] / (s[k + 1] - s[k])) / (count - 1);
    return UnbendSampleTime(std::clamp(place, 0.0, 1.0), pulseWidth);
  }
  return time;
}

}  // namespace

double BendSampleTime(double time, double pulseWidth) {
  const double w = Width(pulseWidth), t = std::clamp(time, 0.0, 1.0);
  return t < w ? 0.5 * t / w : 0.5 + 0.5 * (t - w) / (1 - w);
}

SampleLoop SnapLoopToZero(const SampleBuffer& sample, SampleLoop loop, double pulseWidth, double period) {
  const int count = static_cast<int>(sample.left.size());
  if (count < 2) return loop;
  if (loop.end < loop.start) std::swap(loop.start, loop.end);
  const double least = period < kLeastLoop ? kLeastLoop : std::min(period, count / 2.0);
  const double share = least / (count - 1);
  loop.start = Snap(sample.left, loop.start, pulseWidth, 0);
  const double earliest = share + BendSampleTime(loop.start, pulseWidth);
  const double end = std::max(loop.end, UnbendSampleTime(std::clamp(earliest, 0.0, 1.0), pulseWidth));
  loop.end = Snap(sample.left, end, pulseWidth, static_cast<int>(earliest * (count - 1)));
  if (loop.end < loop.start + share) {
    loop.end = std::min(loop.start + share, 1.0);
    if (loop.end == 1) loop.start = std::max(loop.end - share, 0.0);
  }
  return loop;
}
