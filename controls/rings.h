#pragma once

#include <vector>

#include "controls/host.h"
#include "framework/graphics/painter.h"

namespace controls {

// One source of modulation, as a ring around a knob: how far it reaches, and where it is now.
struct Ring {
  IColor color;
  float depth = 0, live = 0;  // shares of the knob's way
  bool inner = false;         // LFOs and arpeggiators run on the knob's face, the others around it

  bool LooksLike(const Ring& other) const;
};

// Of a parameter; none without links.
std::vector<Ring> RingsOf(const Host& host, int paramIdx);
// `value` is the knob's own, 0 to 1.
void DrawRings(Painter& g, const IRECT& dial, const std::vector<Ring>& rings, float value);

}  // namespace controls
