#pragma once

#include "framework/plugin/byte_chunk.h"
#include "framework/vst3/interface.h"

namespace iplug::vst3 {

// A stream tells no length, and may take or give less than it was asked.
bool WriteAll(v3_bstream** stream, IByteChunk& chunk);
bool ReadAll(v3_bstream** stream, IByteChunk& chunk);

}  // namespace iplug::vst3
