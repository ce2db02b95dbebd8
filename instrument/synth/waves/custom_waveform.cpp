/*
 * Turns the user's points into a table of one cycle and reads waves from either. RenderTable
 * samples the points through CalculateSampleFromPoints, and the two table readers interpolate
 * between its entries. The table isn't refreshed by itself, so a change to the points is heard
 * there only after RenderTable.
 */
#include "instrument/synth/waves/custom_waveform.h"

#include <algorithm>
#include <cmath>

namespace {

// The last entry holds the end of the cycle, so entry i + 1 exists for each i below this.
constexpr int kCycle = CustomWaveform::kTableSize - 1;

// The end of a cycle is a place of its own, not the beginning of the next one.
bool IsEnd(double phase) {
  return phase >= 1 && phase <= 1.000000000001;
}

// How far the value has come when the way is done to the part t.
double Bend(double t, const CustomWaveform::Point& from, bool falls) {
  if (std::abs(from.curve) < 0.001) return t;
  if (from.flag == 1) {
    const double power = std::exp2(3 * std::clamp(from.curve, -1.0, 1.0));
    const double done = std::pow(t, power), left = std::pow(1 - t, power);
    return done / (done + left);
  }
  const double power = std::exp2(4 * std::abs(from.curve));
  return falls == (from.curve > 0) ? std::pow(t, power) : 1 - std::pow(1 - t, power);
}

}  // namespace

double CustomWaveform::CalculateSampleFromPoints(double phase) const {
  if (points.empty() || !std::isfinite(phase)) return 0;
  if (IsEnd(phase)) return points.back().y;
  phase -= std::floor(phase);
  // Finds the first point beyond the phase, which needs them sorted. Where points share an x, the
  // last of them counts from there on, which makes a jump.
  const auto after = std::upper_bound(points.begin(), points.end(), phase,
                                      [](double x, const Point& point) { return x < point.x; });
  // Before the first point and after the last one the wave holds the last value.
  if (after == points.end() || after == points.begin()) return points.back().y;
  const Point& from = after[-1];
  const double width = after->x - from.x;
  const double t = width > 1e-7 ? std::clamp((phase - from.x) / width, 0.0, 1.0) : 0;
  const double done = Bend(t, from, after->y < from.y);
  return from.y * (1 - done) + after->y * done;
}

void CustomWaveform::RenderTable() {
  table.resize(kTableSize);
  for (int i = 0; i < kTableSize; ++i) table[i] = CalculateSampleFromPoints(static_cast<double>(i) / kCycle);
}

std::vector<CustomWaveform::Point> CustomWaveform::Mirrored(const std::vector<Point>& points) {
  std::vector<Point> result(points.rbegin(), points.rend());
  for (size_t i = 0; i < result.size(); ++i) {
    result[i].x = 1 - result[i].x;
    // A curve belongs to the point where its way begins, and mirroring swaps the ends of each way.
    // Of five points, the new first is the old fifth with the curve of the old fourth.
    const Point* before = i + 1 < result.size() ? &points[result.size() - 2 - i] : nullptr;
    result[i].curve = before ? before->curve : 0;
    result[i].flag = before ? before->flag : 0;
  }
  return result;
}

void CustomWaveform::ResetToSine() {
  points = SinePoints();
  RenderTable();
}

double CustomWaveform::GetSample(double phase) const {
  if (!std::isfinite(phase) || table.size() != kTableSize) return 0;
  if (IsEnd(phase)) return table[kCycle];
  const double place = (phase - std::floor(phase)) * kCycle;
  // A tiny negative phase can round up to a whole cycle; the limit then reads the last entry.
  const int i = std::min(static_cast<int>(place), kCycle - 1);
  return table[i] + (table[i + 1] - table[i]) * (place - i);
}

double CustomWaveform::GetSampleCubic(double phase) const {
  if (!std::isfinite(phase) || table.size() != kTableSize) return 0;
  const double place = (phase - std::floor(phase)) * kCycle;
  const int i = std::min(static_cast<int>(place), kCycle - 1);
  const double d = place - i;
  // Neighbours wrap past the doubled end: before entry 0 comes 2047, after 2048 comes 1.
  const double a = table[i > 0 ? i - 1 : kCycle - 1], b = table[i], c = table[i + 1];
  const double e = table[i < kCycle - 1 ? i + 2 : 1];
  return b + 0.5 * d * (c - a + d * (2 * a - 5 * b + 4 * c - e + d * (3 * (b - c) + e - a)));
}
