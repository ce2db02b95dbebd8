#pragma once

#include "instrument/sequencer/plan.h"
#include "instrument/sequencer/project.h"

namespace velmora_seq {

// Where recorded notes snap to.
struct RecordGrid {
  enum Kind : uint8_t { kStraight, kDotted, kTriplet };

  float beats = 0.25f;  // 0: notes stay where they were played
  Kind kind = kStraight;
  double swing = 0;  // 0 to 1, delays every second place of straight grids below two beats

  // The nearest place, counted from the grid's beginning like the beat itself.
  double Snap(double beat) const;
};

// What is recorded over: the loop, else the region that plays, else the whole song.
BeatRange RecordRange(const Project& song, const Region* playing = nullptr);

}  // namespace velmora_seq
