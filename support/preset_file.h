#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// The ".fxp" frame around a state chunk, the same for the instrument and the effect: 60 bytes in front of it.

inline constexpr size_t kLargestPresetChunk = 10 << 20;  // a larger one would be written and never read again

// Nothing when the chunk is empty or too large. Readers show the file's name, not this one, of which 27 bytes
// are kept.
std::optional<std::string> MakePresetFile(std::string_view chunk, std::string_view name);
// The same file around another chunk.
std::optional<std::string> ReplacePresetChunk(std::string_view file, std::string_view chunk);
// The chunk within the file's bytes; nothing when this is no preset or a part of it is missing.
std::optional<std::string_view> PresetChunk(std::string_view file);

// The name that the frame keeps; empty when this is no preset.
std::string_view PresetFrameName(std::string_view file);

inline constexpr size_t kLongestTypedName = 30;  // in bytes

// What the name of a preset's file keeps of one that was typed: of its first bytes the letters A to Z,
// digits, blanks, "-" and "_".
std::string PresetLetters(std::string_view name);
std::string CleanPresetName(std::string_view name);  // the same, or "Preset" when nothing is left
