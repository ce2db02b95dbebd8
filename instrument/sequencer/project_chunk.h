#pragma once

#include "framework/plugin/byte_chunk.h"
#include "instrument/sequencer/project.h"

// The song inside the saved state: one section that begins with "QESM" and knows its own end.
namespace velmora_seq {

// Appends the project as it is. Only one that fits (see limits.h) can be read again.
void Write(iplug::IByteChunk& chunk, const Project& project);

// Reads a section of any version. Gives the position behind it; the position itself when no section begins
// there; -1 when it can't be accepted. Then the project is a default one.
int Read(const iplug::IByteChunk& chunk, int position, Project& project);

// What the beginnings of clips hide, as a list of its own that older programs pass over. Nothing is written
// when there is nothing, and nothing is taken from a damaged one.
void WriteHidden(iplug::IByteChunk& chunk, const Project& project);
void ReadHidden(const iplug::IByteChunk& chunk, int position, int end, Project& project);

}  // namespace velmora_seq
