#pragma once

#include <string_view>

#include "editor/song/song_parts.h"
#include "editor/song/song_target.h"

namespace editor {

// What a spot of the arrangement says to somebody who asks for help. Empty for what belongs to other parts.
std::string_view HintFor(const SongTools& tools, const SongTarget& target);

}  // namespace editor
