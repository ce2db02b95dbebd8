#pragma once

namespace editor {

// The grid of a timeline in beats. It follows the zoom: about sixteen steps are in view.
struct BeatGrid {
  BeatGrid(double shown, double bar, double length);

  double step;   // what snaps, at most a bar
  double lines;  // from one to the next, sixteen bars at most
  double bar;

  bool IsBar(double beat) const;
};

// Swing, from 0 to 1, moves every second step of a fine grid back.
double SnapWithSwing(double beat, double step, double swing);

}  // namespace editor
