/*
 * Writes and recognizes the beginning of a saved sound. WriteHeader puts the versions and counts
 * behind a magic number, and ReadHeader checks them before it hands them on as a Layout. Where
 * there is no magic number, HasBlockLayout can test whether the bytes fit a sound with the counts
 * the caller supposes.
 */
#include "instrument/core/state/state_format.h"

#include "instrument/core/state/sound_details.h"

namespace PresetStateFormat {
namespace {

// Stored with the low byte first, the bytes read V, L, S, T.
constexpr uint32_t kMagic = 0x54534C56;  // "VLST"

// Returns the position behind one wave's points, or -1 if they can't be there. A point is two
// doubles, 16 bytes: with 3 points at position 100 the result is 104 + 48 = 152.
int SkipPoints(const iplug::IByteChunk& chunk, int position) {
  int32_t count = 0;
  position = chunk.Get(&count, position);
  if (count < 0 || count > WaveRecord::kMostPoints || !chunk.Holds(int64_t{count} * 16, position)) return -1;
  return position + count * 16;
}

}  // namespace

void WriteHeader(iplug::IByteChunk& chunk, int blockCount, int paramsPerBlock, int paramCount,
                 int fxParamFirst, int fxParamCount, int arpRndPerBlock) {
  chunk.Put(kMagic);
  chunk.Put(kFormatVersion);
  chunk.Put(int32_t{kHeaderBytes});
  chunk.Put(kCompatVersion);
  chunk.Put(kStateVersion);
  for (const int32_t count :
       {blockCount, paramsPerBlock, paramCount, fxParamFirst, fxParamCount, arpRndPerBlock}) {
    chunk.Put(count);
  }
}

Header ReadHeader(const iplug::IByteChunk& chunk, int position, Layout& layout) {
  uint32_t magic = 0;
  // Too few bytes even for the magic number count as damage, not as a sound without a header.
  if (chunk.Get(&magic, position) < 0) return Header::kDamaged;
  if (magic != kMagic) return Header::kNone;
  // Filled by a single read, so the fields must keep the order in which WriteHeader puts them.
  struct {
    uint32_t magic, formatVersion, headerSize, compatVersion, stateVersion;
    uint32_t blockCount, paramsPerBlock, paramCount, fxParamFirst, fxParamCount, arpRndPerBlock;
  } h;
  static_assert(sizeof(h) == kHeaderBytes);
  if (chunk.Get(&h, position) < 0) return Header::kDamaged;

  const auto within = [](uint32_t value, uint32_t low, uint32_t high) {
    return value >= low && value <= high;
  };
  // The order matters, as these numbers are unsigned. The limits on blocks and parameters per
  // block keep their product from wrapping, and fxParamFirst must be known to be at most
  // paramCount before it is subtracted. With 2350 parameters and the first global one at 2200, up
  // to 150 may follow.
  const bool sound = h.formatVersion && h.compatVersion && h.stateVersion && h.headerSize >= kHeaderBytes &&
                     chunk.Holds(h.headerSize, position) && within(h.blockCount, 1, 64) &&
                     within(h.paramsPerBlock, 1, 4096) && within(h.paramCount, 1, 100'000) &&
                     h.fxParamFirst <= h.paramCount && h.blockCount * h.paramsPerBlock <= h.fxParamFirst &&
                     h.fxParamCount <= h.paramCount - h.fxParamFirst && h.arpRndPerBlock <= 1024;
  if (!sound) return Header::kDamaged;
  // Comes after the checks, so a newer header is reported as newer only if its counts pass them.
  if (h.formatVersion > kFormatVersion) return Header::kNewer;

  layout.present = true;
  layout.formatVersion = h.formatVersion;
  layout.compatVersion = h.compatVersion;
  layout.stateVersion = h.stateVersion;
  // Uses the size given in the header, so a longer header is skipped whole.
  layout.dataOffset = position + static_cast<int>(h.headerSize);
  layout.blockCount = static_cast<int>(h.blockCount);
  layout.paramsPerBlock = static_cast<int>(h.paramsPerBlock);
  layout.paramCount = static_cast<int>(h.paramCount);
  layout.fxParamFirst = static_cast<int>(h.fxParamFirst);
  layout.fxParamCount = static_cast<int>(h.fxParamCount);
  layout.arpRndPerBlock = static_cast<int>(h.arpRndPerBlock);
  return Header::kValid;
}

bool HasBlockLayout(const iplug::IByteChunk& chunk, int position, int paramCount, int blockCount,
                    int paramsPerBlock) {
  if (!chunk.Holds(int64_t{paramCount} * 8, position)) return false;
  int32_t value = 0;
  position = chunk.Get(&value, position + paramCount * 8);
  // The block count stands right behind the parameters, so a wrong paramCount usually shows here.
  if (position < 0 || value != blockCount) return false;
  for (int b = 0; b < blockCount; ++b) {
    for (int wave = 0; wave < 5; ++wave) position = SkipPoints(chunk, position);
    // 96 bytes are twelve doubles for each parameter, the LFO and macro rows of PutBlocks.
    const int64_t links = int64_t{paramsPerBlock} * 96;
    if (!chunk.Holds(links, position)) return false;
    position += static_cast<int>(links);
  }
  // The marker must lie exactly where the walk ends, which confirms all the sizes supposed before.
  return chunk.Get(&value, position) >= 0 && value == kBodyEnd;
}

}  // namespace PresetStateFormat
