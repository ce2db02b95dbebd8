#pragma once

#include <vector>

#include "controls/host.h"
#include "framework/graphics/painter.h"

namespace controls {

// One source of modulation, as a ring around a knob: how far it reaches down and up, and where it is now.
struct Ring {
  IColor color;
  float low = 0, high = 0, live = 0;  // from the knob's place, as shares of its way
  bool inner = false;                 // LFOs and arpeggiators run on the knob's face, the others around it

  bool LooksLike(const Ring& other) const;
};

// Of a parameter; none without links.
std::vector<Ring> RingsOf(const Host& host, int paramIdx);
// `value` is the knob's own, 0 to 1. However many there are, they stay within kRingsReach of the dial.
inline constexpr float kRingsReach = 24;
void DrawRings(Painter& g, const IRECT& dial, const std::vector<Ring>& rings, float value);
inline constexpr float kBarPitch = 4;
// The same as bars one below the other, each kBarPitch high or less, where the width of the area is the
// parameter's way. `forwards` false: it runs from right to left.
void DrawBars(Painter& g, const IRECT& area, const std::vector<Ring>& rings, float at, bool forwards = true);

}  // namespace controls
