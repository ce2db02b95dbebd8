/*
 * Lists the modulation sources that get a pill, with their tags, widths and captions, for Source
 * to turn into rows.
 */
#pragma once

#include <array>

#include "blocks/layout/row.h"
#include "controls/link_gesture.h"
#include "editor/services/tags.h"
#include "instrument/links/link_names.h"

// What a player moves, as sources of modulation: the pills at the strip's left end.
namespace editor {

using namespace blocks;

// The default caption is looked up by source, which works because source is declared, and so set,
// before it. Leave the caption out only if source is an index into kPlayedSources. An entry with
// its own caption, such as "OSC1-8", skips the lookup.
struct SourcePill {
  int source;  // as the links number it
  int tag;
  float width;
  const char* caption = kPlayedSources[source].name;
};
inline constexpr std::array kSourcePills{SourcePill{LinkSource::kPitchBend, Tag::kPitchBendLink, 105},
                                         SourcePill{LinkSource::kModWheel, Tag::kModWheelLink, 105},
                                         SourcePill{LinkSource::kVelocity, Tag::kVelocityLink, 90},
                                         SourcePill{LinkSource::kAftertouch, Tag::kAftertouchLink, 110},
                                         SourcePill{LinkSource::kKeytrack, Tag::kKeytrackLink, 100},
                                         SourcePill{LinkSource::kFlipFlop, Tag::kFlipFlopLink, 100},
                                         SourcePill{LinkSource::kBreath, Tag::kBreathLink, 100},
                                         SourcePill{kAnyOutput.index, Tag::kAnyOutputLink, 95, "OSC1-8"}};

Row Source(const SourcePill& pill);

}  // namespace editor
