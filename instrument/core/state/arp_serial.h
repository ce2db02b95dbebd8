#pragma once

#include "framework/plugin/byte_chunk.h"
#include "instrument/links/link_tables.h"

// Links from the arpeggiators' lanes 0 to 2 (length, note, velocity) to macros and global parameters, as one
// stretch of a saved sound. The step trigger lies elsewhere in it.
namespace VelmoraArpSerial {

using ToMacros = OwnedLinks<kLinkMacros>;
using ToGlobal = OwnedLinks<kGlobalDestinations>;

void SerializeArpData(iplug::IByteChunk& chunk, const ToMacros& toMacros, const ToGlobal& toGlobal);
// `count` global parameters were written. Gives the position behind the stretch, or -1 when the chunk ends
// within it; what can't be read is no link.
int DeserializeArpData(const iplug::IByteChunk& chunk, int position, ToMacros& toMacros, ToGlobal& toGlobal,
                       int count);
void ResetArpData(ToMacros& toMacros, ToGlobal& toGlobal);

}  // namespace VelmoraArpSerial
