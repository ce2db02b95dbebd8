#pragma once

#include "editor/song/note_desk.h"
#include "editor/song/note_places.h"
#include "editor/song/song_gesture.h"

namespace editor {

// What a press on the notes, their keys or their ruler does.
SongGesturePtr PressNotes(SongTools& tools, NoteDesk& desk, const SongPointer& at);
// The slider above them.
SongGesturePtr PressVelocity(SongTools& tools, NoteDesk& desk, const SongPointer& at);

// The note that is drawn last at this point, 0 for none.
uint32_t NoteAt(const SongTools& tools, const velmora_seq::Item& clip, float x, float y);

}  // namespace editor
