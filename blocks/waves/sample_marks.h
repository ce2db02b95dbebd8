#pragma once

#include "framework/graphics/geometry.h"

namespace blocks {

// Where waves and samples are drawn in their display: above lie buttons, below stands the name. Whoever marks
// a place in them counts from here too.
iplug::igraphics::IRECT WaveRoom(const iplug::igraphics::IRECT& display);

// The places that are marked in a sample, 0 to 1, and which of them are seen.
struct SampleMarks {
  static constexpr float kHandle = 16;  // its height
  enum Mark { kBegin, kLoopStart, kLoopEnd, kLoop, kMarks };

  double begin = 0, loopStart = 0, loopEnd = 1;
  double shift = 0;  // of the whole loop
  bool isSample = false, loops = false, reversed = false;

  bool operator==(const SampleMarks&) const = default;

  bool Shows(Mark mark) const { return mark == kBegin || (isSample && loops); }
  // In the display, from its left; that of the loop is its middle.
  double PlaceOf(Mark mark) const;
  // A reversed sample is drawn the other way round, as it is heard. So its notes still begin on the left.
  double Shown(double place) const { return isSample && reversed ? 1 - place : place; }
  // How far a mark's handle hangs down, in heights of a handle, so that it covers no other one. `width` is
  // the display's, in the same unit.
  float DropOf(Mark mark, float width) const;
  // For the name below the wave: the widest stretch that no handle covers.
  iplug::igraphics::IRECT NameRoom(const iplug::igraphics::IRECT& display) const;
  // The shift goes into both ends.
  SampleMarks Settled() const;
  // The loop moved as far as both ends stay inside.
  double LimitedShift(double wanted) const;
};

}  // namespace blocks
