#pragma once

#include "editor/song/song_places.h"

namespace editor {

// Around the clip that has the focus, within what is in view. Each finds the nearest room that the others
// left, if possible beside the middles of clips on other rows: there somebody wants to press those.
void PlaceClipButtons(SongPlaces& places, const SongModel& model, const SongLook& look,
                      const velmora_seq::Item& clip, int row, const IRECT& box);

}  // namespace editor
