#pragma once

#include "editor/song/note_desk.h"
#include "editor/song/note_places.h"
#include "editor/song/song_part.h"

namespace editor {

// The editor of a clip's notes. A double click on a clip opens it, BACK and Escape close it.
class NotePart final : public SongPart {
 public:
  explicit NotePart(SongTools& tools) : mTools(tools), mDesk(tools) {}

  NoteDesk& Desk() { return mDesk; }

  SongGesturePtr Press(const SongTarget& target, const SongPointer& at) override;
  bool DoubleClick(const SongTarget& target, const SongPointer& at) override;
  void Tick() override { mDesk.Follow(); }
  std::string LabelOf(SongButton button) const override;
  std::optional<bool> CanPress(SongButton button) const override;
  std::string Title() const override;
  bool Key(const iplug::IKeyPress& key) override;
  void Draw(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;
  void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;

 private:
  SongGesturePtr PressButton(SongButton button, const SongPointer& at);
  NotePlaces Places() const { return {mTools.places, mTools.model.view}; }

  SongTools& mTools;
  NoteDesk mDesk;
};

}  // namespace editor
