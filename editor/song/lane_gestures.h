#pragma once

#include "editor/song/lane_desk.h"
#include "editor/song/lane_places.h"
#include "editor/song/song_gesture.h"

namespace editor {

// What a press on the curve of a lane does.
SongGesturePtr PressLane(SongTools& tools, LaneDesk& desk, const LaneDesk::Place& place,
                         const SongPointer& at);

}  // namespace editor
