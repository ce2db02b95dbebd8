#include "editor/timeline/beat_grid.h"

#include <algorithm>
#include <cmath>

#include "editor/timeline/time_axis.h"

namespace editor {
namespace {

constexpr double kFinest = 0.125;
constexpr double kHair = 0.00001;
constexpr double kCoarsestSwung = 2;  // beats
constexpr double kMostSwing = 0.6;    // of a step

}  // namespace

BeatGrid::BeatGrid(double shown, double bar, double length) : step(kFinest), bar(bar) {
  const double wanted = std::max(shown / 16, kFinest) - kHair;
  while (step < wanted && step < bar) step *= 2;
  lines = std::min(step, bar);
  while (lines < wanted && lines < 16 * bar) lines *= 2;
  step = std::min({step, bar, length});
}

bool BeatGrid::IsBar(double beat) const {
  const double bars = beat / bar;
  return std::fabs(bars - std::round(bars)) < kHair;
}

double SnapWithSwing(double beat, double step, double swing) {
  if (step >= kCoarsestSwung || swing <= 0.001) return SnapTo(beat, step);
  if (step <= 0.0001) return beat;
  const double pair = SnapDown(beat, 2 * step), rest = beat - pair;
  const double late = (1 + kMostSwing * std::min(swing, 1.0)) * step;
  double nearest = 0;
  for (const double place : {late, 2 * step})
    if (std::fabs(rest - place) < std::fabs(rest - nearest)) nearest = place;
  return pair + nearest;
}

}  // namespace editor
