/*
 * Turns the points of a drawn wave into a table of one cycle. CalculateSampleFromPoints finds the
 * two points around a place and blends their heights, Render does so for each entry, and
 * GenerateLUT stores the result, or the shared table if the points are the sine's.
 */
#include "effect/state/custom_waveform.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace velmora_fx {

double CustomWaveform::CalculateSampleFromPoints(double x) const {
  if (points.empty()) return 0;
  // Wraps into one cycle: 1.25 and -0.75 both read 0.25. 1 reads 0, so the table's last entry
  // equals its first.
  x -= std::floor(x);
  const auto next = std::upper_bound(points.begin(), points.end(), x,
                                     [](double place, const Point& point) { return place < point.x; });
  // The last point holds until the first one comes round again.
  if (next == points.begin() || next == points.end()) return points.back().y;
  const Point &from = next[-1], &to = *next;
  const double length = to.x - from.x;
  const double t = length > 1e-7 ? std::clamp((x - from.x) / length, 0.0, 1.0) : 0;
  const double round = (1 - std::cos(std::numbers::pi * t)) / 2;
  const double steep = round < 0.5 ? 2 * round * round : 1 - 2 * (1 - round) * (1 - round);
  const double c = from.curve;
  // At t = 0.25, curve -1 gives 0.25, curve 0 about 0.146 and curve 1 about 0.043.
  const double part = c <= 0 ? -c * t + (1 + c) * round : (1 - c) * round + c * steep;
  return to.y * part + from.y * (1 - part);
}

CustomWaveform::Table CustomWaveform::Render() const {
  std::vector<double> values(kTableSize);
  for (int i = 0; i < kTableSize; ++i) values[i] = CalculateSampleFromPoints(i / double{kTableSize - 1});
  return std::make_shared<const std::vector<double>>(std::move(values));
}

// Nearly all waves are the first one: they share its table.
void CustomWaveform::GenerateLUT() {
  static const std::vector<Point> sine = {{0, 0}, {0.25, 1}, {0.5, 0}, {0.75, -1}, {1, 0}};
  // Uses the private constructor because the default one calls GenerateLUT, which would enter this
  // static again while it is being made.
  static const Table itsTable = CustomWaveform(sine, nullptr).Render();
  table = points == sine ? itsTable : Render();
}

void CustomWaveform::ResetToSine() {
  points = {{0, 0}, {0.25, 1}, {0.5, 0}, {0.75, -1}, {1, 0}};
  GenerateLUT();
}

}  // namespace velmora_fx
