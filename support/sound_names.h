#pragma once

#include <string_view>

// The endings of all sounds that can be read, as file dialogs want them.
inline constexpr std::string_view kSoundEndings = "wav aif aiff aifc caf mp3 m4a flac ogg oga opus";

// By its ending alone, whatever its letters.
bool IsSoundName(std::string_view name);
