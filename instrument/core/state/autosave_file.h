#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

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

// Behind the sound the autosave also keeps which parameters the song had moved: no hand did, so another sound
// may come without a question.
ParamSet ReadMovedBySong(const iplug::IByteChunk& chunk, int position);

// Keeps the file of the autosave as new as the work, and leaves it alone while nothing has changed.
// [one thread at a time]
class AutosaveFile {
 public:
  // What the file holds already.
  void Know(std::string_view bytes, const ParamValues& params, const ParamSet& movedBySong);

  // False with a sentence for the user when it can't be written. While the song plays, the parameters that it
  // moves are no reason to write.
  bool Update(const std::filesystem::path& path, SoundRecord& sound, const ParamSet& movedBySong,
              bool isPlaying, std::string& problem);

 private:
  std::string mBytes;
  ParamValues mParams{};
  ParamSet mMoved;
};
