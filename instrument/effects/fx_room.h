#pragma once

#include "support/dsp/delay_line.h"

// Memory for echoes that come later than a unit can remember by itself.
struct FXRoom {
  explicit FXRoom(int frames) : frames(frames) {
    for (DelayLine& line : lines) {
      line.Reserve(frames);
      line.Touch();
    }
  }
  int frames;
  DelayLine lines[2];
};
