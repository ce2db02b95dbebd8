#pragma once

#include <array>

#include "blocks/layout/row.h"
#include "controls/link_gesture.h"
#include "editor/services/tags.h"

// What a player moves, as sources of modulation: the pills at the strip's left end.
namespace editor {

using namespace blocks;

struct SourcePill {
  const char* caption;
  int source;  // as the links number it
  int tag;
  float width;
};
inline constexpr std::array kSourcePills{SourcePill{"Pitch Bend", 0, Tag::kPitchBendLink, 105},
                                         SourcePill{"Mod Wheel", 1, Tag::kModWheelLink, 105},
                                         SourcePill{"Velocity", 2, Tag::kVelocityLink, 90},
                                         SourcePill{"Aftertouch", 3, Tag::kAftertouchLink, 110},
                                         SourcePill{"Keytrack", 4, Tag::kKeytrackLink, 100},
                                         SourcePill{"Flip Flop", 5, Tag::kFlipFlopLink, 100},
                                         SourcePill{"Breath", 6, Tag::kBreathLink, 100},
                                         SourcePill{"OSC1-8", kAnyOutput.index, Tag::kAnyOutputLink, 95}};

Row Source(const SourcePill& pill);

}  // namespace editor
