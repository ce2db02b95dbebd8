#pragma once

#include "editor/song/note_desk.h"
#include "framework/graphics/graphics.h"

namespace editor {

// The notes of the open clip with their piano, in place of the arrangement.
void PaintNotes(iplug::igraphics::IGraphics& g, const SongTools& tools, const NoteDesk& desk);
// Where the song or the next step is.
void PaintNoteCursor(iplug::igraphics::IGraphics& g, const SongTools& tools, const NoteDesk& desk);

}  // namespace editor
