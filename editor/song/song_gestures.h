#pragma once

#include <functional>

#include "editor/song/song_gesture.h"
#include "editor/song/song_parts.h"

namespace editor {

// What a press on the arrangement does: at once, or until it is let go. Null when all is done.
SongGesturePtr PressOn(SongTools& tools, const SongTarget& target, const SongPointer& at);

// The same for what lies in one region of the editor.
SongGesturePtr PressScrollBar(SongTools& tools, const SongTarget& target, const SongPointer& at);
SongGesturePtr PressRuler(SongTools& tools, const SongTarget& target, const SongPointer& at);
SongGesturePtr PressHeader(SongTools& tools, const SongTarget& target, const SongPointer& at);
SongGesturePtr PressClipButton(SongTools& tools, const SongTarget& target, const SongPointer& at);
SongGesturePtr PressRow(SongTools& tools, const SongTarget& target, const SongPointer& at);

// A handle is pulled; a click on it is a press on what lies below.
using PressBelow = std::function<SongGesturePtr(const SongPointer& at)>;
SongGesturePtr PressHandle(SongTools& tools, const SongTarget& handle, PressBelow below);

SongGesturePtr MakePan(SongTools& tools, const SongPointer& at);
SongGesturePtr MakePlayheadDrag(SongTools& tools);

// The level of a row, 0 to 1. That of an audio track belongs to the song and needs its edit.
double LevelOf(const SongModel& model, int row);
void SetLevel(SongModel& model, SongEdit* edit, int row, double level);

}  // namespace editor
