#pragma once

#include <array>

#include "blocks/layout/row.h"
#include "controls/link_gesture.h"

// What a player moves, as sources of modulation: the pills at the strip's left end.
namespace editor {

using namespace blocks;

struct SourcePill {
  const char* caption;
  int source;  // as the links number it
  int tag;
  float width;
};
inline constexpr std::array kSourcePills{
    SourcePill{"Pitch Bend", 0, 9997, 105}, SourcePill{"Mod Wheel", 1, 9996, 105},
    SourcePill{"Velocity", 2, 9993, 90},    SourcePill{"Aftertouch", 3, 9992, 110},
    SourcePill{"Keytrack", 4, 9991, 100},   SourcePill{"Flip Flop", 5, 9990, 100},
    SourcePill{"Breath", 6, 9967, 100},     SourcePill{"OSC1-8", kAnyOutput.index, 9962, 95}};

Row Source(const SourcePill& pill);

}  // namespace editor
