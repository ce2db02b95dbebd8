#pragma once

#include "editor/song/song_places.h"

namespace editor {

// Around the clip that has the focus, within what is in view. Each finds the nearest room that the others
// left.
void PlaceClipButtons(SongPlaces& places, const TimeAxis& time, const SongLook& look,
                      const velmora_seq::Item& clip, int row, const IRECT& box);

}  // namespace editor
