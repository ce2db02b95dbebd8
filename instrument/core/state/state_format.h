#pragma once

#include <cstdint>

#include "framework/plugin/byte_chunk.h"

// The layout of a saved sound: a header, all parameter values, then sections in a fixed order. Each section
// that came after the first version begins with a marker. Sounds older than the header begin with the
// parameters.
namespace PresetStateFormat {

inline constexpr uint32_t kFormatVersion = 1;  // of the header
inline constexpr uint32_t kCompatVersion = 1;  // only sounds with this value are loaded
inline constexpr uint32_t kStateVersion = 8;   // of what follows; sounds with a higher one load in part
inline constexpr int kHeaderBytes = 44;

struct Layout {
  bool present = false;  // there is a header
  uint32_t formatVersion = 0, compatVersion = 0, stateVersion = 0;
  int dataOffset = 0;  // where the parameters begin
  int blockCount = 8, paramsPerBlock = 0, paramCount = 2350;
  int fxParamFirst = 2200, fxParamCount = 150;  // parameters that belong to no block
  int arpRndPerBlock = 4;
};

enum class Header { kNone, kValid, kDamaged, kNewer };

void WriteHeader(iplug::IByteChunk& chunk, int blockCount, int paramsPerBlock, int paramCount,
                 int fxParamFirst, int fxParamCount, int arpRndPerBlock);
// Fills the layout only when the header is valid.
Header ReadHeader(const iplug::IByteChunk& chunk, int position, Layout& layout);
// Whether a sound without a header begins there, with so many parameters.
bool HasBlockLayout(const iplug::IByteChunk& chunk, int position, int paramCount, int blockCount,
                    int paramsPerBlock);

// What sections begin with.
enum Marker : int32_t {
  kBodyEnd = 0x1337,  // of the oldest sounds; then what the editor shows
  kPointShapes = 0xC0F1,
  kArpLinks = 0xA4B5,
  kPresetPath = 0x50525354,
  kArpRandom = 0xA2D4,
  kArpRandomLinks = 0xA2E5,
  kArpSources = 0xA1C0,
  kNoteHighlight = 0xA3B1,
  kFlipFlop = 0xFFB0,
  kTuning = 0xA4D0,
  kSamples = 0x53504C50,
  kMirrors = 0x57525653,
  kNoiseSeeds = 0x4C4E5344,
  kPedalSums = 0x53554D53,
  kSpectralBlends = 0x53424C44,
  kVideos = 0x5649444D,
  kImages = 0x494D474D,
  kSwing = 0x53574E47,
  kBreath = 0x42433032,
  kBlockOutputs = 0x4F53434F,
  kKeys = 0x534B4348,
  kVideoSpeeds = 0x56575353,
  kStepTrigger = 0x41535450,
  kKeyFlip = 0x484B464C,
  // Unlike the others these tell their length, and are there only when they hold something.
  kMoreLinks = 0x4B4E4C58,    // "XLNK"
  kHiddenNotes = 0x45444948,  // "HIDE"; before the beginnings of the song's clips
};

}  // namespace PresetStateFormat
