/*
 * Chooses the step, line spacing and bar of a timeline grid from the stretch in view, and snaps
 * beats to steps with or without swing. The swung functions work on pairs of steps: the first line
 * of a pair stays, the second comes later. They all ask LateBy by how much, so they agree on where
 * a late line lies.
 */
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
constexpr double kNear = 0.001;         // beats, for places that were stored

int SmallestFactor(int number) {
  for (int factor = 2; factor * factor <= number; ++factor)
    if (number % factor == 0) return factor;
  return number;
}

}  // namespace

BeatGrid::BeatGrid(double shown, int beats, double beat, double length)
    : step(beats * beat), lines(step), bar(step) {
  // Each turn divides by the smallest factor left in the meter, then by two. With 16 beats shown
  // and a bar of 4, the step goes 4, 2, 1 and stops, as 16 is more than 8.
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

double LateBy(double step, double swing) {
  const bool swings = step < kCoarsestSwung && step > 0.0001 && swing > 0.001;
  return swings ? kMostSwing * std::min(swing, 1.0) * step : 0;
}

double SnapWithSwing(double beat, double step, double swing) {
  const double late = LateBy(step, swing);
  if (late == 0) return SnapTo(beat, step);
  const double pair = SnapDown(beat, 2 * step), rest = beat - pair;
  double nearest = 0;
  // 2 * step is the first line of the next pair, which may be the nearest.
  for (const double place : {step + late, 2 * step})
    if (std::fabs(rest - place) < std::fabs(rest - nearest)) nearest = place;
  return pair + nearest;
}

double SnapDownWithSwing(double beat, double step, double swing) {
  const double late = LateBy(step, swing);
  if (late == 0) return SnapDown(beat, step);
  const double pair = SnapDown(beat, 2 * step);
  return beat - pair < step + late ? pair : pair + step + late;
}

double WithoutSwing(double beat, double step, double swing) {
  const bool isLate = std::fabs(SnapWithSwing(beat, step, swing) - beat) < kNear &&
                      std::fabs(SnapTo(beat, step) - beat) > kNear;
  return isLate ? beat - LateBy(step, swing) : beat;
}

}  // namespace editor
