#include "editor/timeline/beat_grid.h"

#include <algorithm>
#include <cmath>

#include "editor/timeline/time_axis.h"

namespace editor {
namespace {

constexpr double kFinest = 0.125;
constexpr double kFewest = 8;  // steps in view
constexpr double kHair = 0.00001;
constexpr double kCoarsestSwung = 1.5;  // beats
constexpr double kMostSwing = 0.6;      // of a step

int SmallestFactor(int number) {
  for (int factor = 2; factor * factor <= number; ++factor)
    if (number % factor == 0) return factor;
  return number;
}

bool Swings(double step, double swing) {
  return step < kCoarsestSwung && step > 0.0001 && swing > 0.001;
}

// Where the second step of a pair begins.
double LateStep(double step, double swing) {
  return (1 + kMostSwing * std::min(swing, 1.0)) * step;
}

}  // namespace

BeatGrid::BeatGrid(double shown, int beats, double beat, double length)
    : step(beats * beat), lines(step), bar(step) {
  while (shown <= (kFewest + kHair) * step) {
    const int parts = beats > 1 ? SmallestFactor(beats) : 2;
    if (step / parts < kFinest - kHair) break;
    beats /= parts;
    step /= parts;
  }
  lines = step;
  const double wanted = shown / 16 - kHair;
  while (step == bar && lines < wanted && lines < 16 * bar) lines *= 2;
  step = std::min(step, length);
}

double BeatGrid::ShownFor(double step) {
  return kFewest * step;
}

bool BeatGrid::IsBar(double beat) const {
  const double bars = beat / bar;
  return std::fabs(bars - std::round(bars)) < kHair;
}

double SnapWithSwing(double beat, double step, double swing) {
  if (!Swings(step, swing)) return SnapTo(beat, step);
  const double pair = SnapDown(beat, 2 * step), rest = beat - pair;
  double nearest = 0;
  for (const double place : {LateStep(step, swing), 2 * step})
    if (std::fabs(rest - place) < std::fabs(rest - nearest)) nearest = place;
  return pair + nearest;
}

double SnapDownWithSwing(double beat, double step, double swing) {
  if (!Swings(step, swing)) return SnapDown(beat, step);
  const double pair = SnapDown(beat, 2 * step), late = LateStep(step, swing);
  return beat - pair < late ? pair : pair + late;
}

}  // namespace editor
