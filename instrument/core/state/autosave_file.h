#pragma once

#include <array>
#include <optional>

#include "instrument/core/state/sound_record.h"

namespace iplug {
class IByteChunk;
}

// The autosave is a saved sound with a few values behind it that older versions didn't keep elsewhere: how
// the blocks blend. They count even when the sound before them can't be read.
struct BlendTrailer {
  std::array<int32_t, kNumBlocks> modes{};                  // "Spectral Blend"
  std::optional<std::array<double, kNumBlocks>> amounts{};  // "Blend"

  // The values of a sound.
  explicit BlendTrailer(const SoundRecord& sound);
  // Takes the trailer off the end of a chunk; nothing when there is none.
  static std::optional<BlendTrailer> Take(iplug::IByteChunk& chunk);

  void Write(iplug::IByteChunk& chunk) const;
  void Apply(SoundRecord& sound) const;

 private:
  BlendTrailer() = default;
};
