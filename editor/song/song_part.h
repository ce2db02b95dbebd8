#pragma once

#include "editor/song/song_gesture.h"
#include "framework/graphics/graphics.h"

namespace editor {

// A part of the song's editor beside the arrangement itself: notes, automation lanes, recording. The editor
// asks its parts first, in the order in which they were added.
class SongPart {
 public:
  virtual ~SongPart() = default;

  // Buttons are dark as long as no part handles them.
  virtual bool Handles(SongButton button) const { return false; }
  virtual bool Handles(HeaderButton button, int row) const { return false; }

  // The press, or null when it isn't meant for this part.
  virtual SongGesturePtr Press(const SongTarget& target, const SongPointer& at) { return nullptr; }
  virtual bool DoubleClick(const SongTarget& target, const SongPointer& at) { return false; }
  virtual bool Key(const iplug::IKeyPress& key) { return false; }
  virtual void Tick() {}  // once a frame while the editor is open

  // Lanes of a row, or the notes of the open clip. What moves while the song plays comes above, every frame.
  virtual void DrawLanes(iplug::igraphics::IGraphics& g, const SongPlaces& places, const RowPlace& row) {}
  virtual void Draw(iplug::igraphics::IGraphics& g, const SongPlaces& places) {}
  virtual void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) {}
};

}  // namespace editor
