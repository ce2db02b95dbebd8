#pragma once

#include "editor/song/lane_desk.h"
#include "editor/song/lane_places.h"
#include "framework/graphics/graphics.h"

namespace editor {

void PaintLane(iplug::igraphics::IGraphics& g, const SongTools& tools, const LaneDesk& desk,
               const RowPlace& row, int lane);
// What a lane says at the position of the song, and what is in the hand.
void PaintLaneValue(iplug::igraphics::IGraphics& g, const SongTools& tools, const LaneDesk& desk,
                    const RowPlace& row, int lane);

}  // namespace editor
