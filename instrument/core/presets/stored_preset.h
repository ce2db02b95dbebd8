#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "framework/plugin/byte_chunk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/state/sound_messages.h"

// A preset as its file has it, read but not put in place.
struct StoredPreset {
  std::string file;
  iplug::IByteChunk chunk;  // the sound in it
  SoundReading sound;       // without a record it can't be loaded,
  SoundMessage problem;     // and this is why

  explicit operator bool() const { return sound.record != nullptr; }
};

// The plug-in tells the parameters' meaning.
StoredPreset ReadPreset(const std::string& path, const iplug::Plugin& plugin);
StoredPreset ReadPresetBytes(std::string file, const std::string& name, const iplug::Plugin& plugin);

// The samples, films and pictures that it plays: of blocks, then of the song's clips. Each once, as it is
// stored.
std::vector<std::string> GetUsedSamplePaths(const StoredPreset& preset);
// The file with other paths, and everything else as it was. Paths that no block plays are left out. Nothing
// when it gets too large.
std::optional<std::string> WithSamplePaths(
    const StoredPreset& preset, const std::function<std::string(const std::string& path)>& newPath);
