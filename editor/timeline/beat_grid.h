#pragma once

namespace editor {

// The grid of a timeline in beats. It follows the zoom: bars are divided until more than eight steps are in
// view. So a bar always begins with a step.
struct BeatGrid {
  // The meter: so many beats to a bar, and how long one of them is.
  BeatGrid(double shown, int beats, double beat, double length);

  double step;   // what snaps, at most a bar
  double lines;  // from one to the next, sixteen bars at most
  double bar;

  static double ShownFor(double step);  // so much in view has steps that are shorter than this one
  bool IsBar(double beat) const;
};

// Swing, from 0 to 1, moves every second step of a fine grid back. By so much; 0 on a coarse one.
double LateBy(double step, double swing);
double SnapWithSwing(double beat, double step, double swing);
double SnapDownWithSwing(double beat, double step, double swing);  // to the step that has begun last
double WithoutSwing(double beat, double step, double swing);  // a late place is its step's line, others stay

}  // namespace editor
