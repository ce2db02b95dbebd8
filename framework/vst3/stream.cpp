/*
 * Moves a whole state between a chunk and a host's stream, piece by piece until all is through.
 */
#include "framework/vst3/stream.h"

#include <algorithm>

namespace iplug::vst3 {

bool WriteAll(v3_bstream** stream, IByteChunk& chunk) {
  for (int done = 0; done < chunk.Size();) {
    int32_t written = 0;
    const v3_result result =
        v3_cpp_obj(stream)->write(stream, chunk.GetData() + done, chunk.Size() - done, &written);
    // Zero bytes with V3_OK would keep the loop going forever.
    if (result != V3_OK || written <= 0) return false;
    done += written;
  }
  return true;
}

bool ReadAll(v3_bstream** stream, IByteChunk& chunk) {
  constexpr int kMost = 1 << 28;  // no state is that long
  uint8_t part[16384];
  while (chunk.Size() < kMost) {
    int32_t read = 0;
    const v3_result result = v3_cpp_obj(stream)->read(stream, part, sizeof(part), &read);
    // Nothing at all counts as success only with V3_OK.
    if (read <= 0) return result == V3_OK || chunk.Size() > 0;  // some call the end an error
    // A stream may claim more than part holds.
    chunk.PutBytes(part, std::min<int>(read, sizeof(part)));
  }
  return false;
}

}  // namespace iplug::vst3
