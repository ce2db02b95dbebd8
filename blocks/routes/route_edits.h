#pragma once

#include <string>

#include "controls/host.h"
#include "framework/graphics/graphics.h"
#include "instrument/synth/block_routes.h"

namespace blocks {

// All that hands change about who shapes whom comes here: the menus "SEND", switches, blends, and drops on
// the routing card. Whoever is given a modulator is switched on, or both would be gone. What would close a
// circle is refused: blocks that wait for each other are silent.

// With "DFM", "AFM" or "AM" of these blocks, bit by bit, on or off. `param` is a block's own number.
BlockRoutings Switched(BlockRoutings routes, uint32_t blocks, int param, bool on);
// With a blend in use.
BlockRoutings Blending(BlockRoutings routes, uint32_t blocks);

// What is told of a refused edit; empty: it may be made.
std::string WhyRefused(const BlockRoutings& before, const BlockRoutings& after);

// A control in a block's header and the block's name above it: a bubble covers neither of them.
inline controls::IRECT WithName(controls::IRECT control) {
  control.T -= 1.2f * control.H();
  return control;
}

// Sends all that differs but blends, within the undo step that is open. False: it is refused, and a bubble
// beside `from` (on the window) has said why.
bool EditRoutes(const controls::Host& host, controls::IGraphics& window, const BlockRoutings& before,
                BlockRoutings after, const controls::IRECT& from);

}  // namespace blocks
