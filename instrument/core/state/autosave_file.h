#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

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

// The parameters that the song had moved. Earlier versions saved them where it had left them, and said so
// behind the sound.
std::vector<int> ReadMovedBySong(const iplug::IByteChunk& chunk, int position);
// Stands there when all of the song is as a MIDI file has left it: the blocks that the file had woken.
// Presets don't say so, since their songs are somebody's.
std::optional<int> ReadWokenByFile(const iplug::IByteChunk& chunk, int position);

// Keeps the file of the autosave as new as the work, and leaves it alone while nothing has changed.
// [one thread at a time]
class AutosaveFile {
 public:
  // What the file holds already.
  void Know(std::string bytes) { mBytes = std::move(bytes); }

  // False with a sentence for the user when it can't be written.
  bool Update(const std::filesystem::path& path, const SoundRecord& sound, std::optional<int> wokenByFile,
              std::string& problem);

 private:
  std::string mBytes;
};
