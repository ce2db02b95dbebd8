#pragma once

#include <array>

#include "instrument/numbers/blocks.h"

// While an envelope or filter knob is moved, and a moment longer, a display shows its curve. [UI thread]
struct DisplayPreview {
  int kind = 0;        // 0 for none
  int param = -1;      // whose knob it is
  bool moves = false;  // the gesture goes on
  double until = 0;    // seconds of the steady clock

  void Show(int newKind, int newParam, bool gesture);
  void EndGesture(int endedParam);  // if its curve is shown; -1 means whichever it is
  void Expire();
};

struct DisplayPreviews {
  std::array<DisplayPreview, kNumBlocks> blocks;
  std::array<std::array<DisplayPreview, 4>, kNumBlocks> lfos;
};
