#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "editor/song/song_gesture.h"
#include "editor/song/song_parts.h"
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
  // How those look that it handles.
  virtual bool IsOn(SongButton button) const { return false; }
  virtual bool IsOn(HeaderButton button, int row) const { return false; }
  // What it says of a button at this moment; nothing: as usual.
  virtual std::string LabelOf(SongButton button) const { return {}; }
  virtual std::string Title() const { return {}; }  // of the whole editor, likewise
  virtual std::string_view HintFor(const SongTarget& target, float x, float y) const { return {}; }

  // What a command means there at this moment; nothing: it is left to the next one.
  virtual std::optional<bool> Can(SongCommand command) const { return {}; }
  virtual void Do(SongCommand command) {}

  // The press, or null when it isn't meant for this part.
  virtual SongGesturePtr Press(const SongTarget& target, const SongPointer& at) { return nullptr; }
  virtual bool DoubleClick(const SongTarget& target, const SongPointer& at) { return false; }
  // A button of its own lies there, among notes or lanes.
  virtual bool HasButtonAt(const SongTarget& target, float x, float y) const { return false; }
  virtual bool Key(const iplug::IKeyPress& key) { return false; }
  // It was dropped on the window.
  virtual bool TakeFile(const std::string& path) { return false; }
  virtual void BeginAnew() {}          // another sound has come
  virtual void Tick() {}               // once a frame while the editor is open
  virtual void Follow(bool isOpen) {}  // once a frame at all times, before that
  // The chosen tracks take live keys while the editor is closed, too.
  virtual bool NeedsKeys() const { return false; }
  // It waits for the song to play, whatever else is open.
  virtual bool IsArmed() const { return false; }

  // Lanes of a row, or the notes of the open clip. What moves while the song plays comes above, every frame.
  virtual void DrawLanes(iplug::igraphics::IGraphics& g, const SongPlaces& places, const RowPlace& row) {}
  virtual void Draw(iplug::igraphics::IGraphics& g, const SongPlaces& places) {}
  virtual void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) {}
};

// Buttons, their light and keys ask here: the first part that knows the command has it, the arrangement comes
// last. What can't be done does nothing.
bool Can(const SongTools& tools, SongCommand command);
void Do(SongTools& tools, SongCommand command);
std::optional<SongCommand> CommandOf(SongButton button);

}  // namespace editor
