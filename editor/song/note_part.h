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
  bool HasButtonAt(const SongTarget& target, float x, float y) const override;
  void BeginAnew() override { mDesk.Close(); }
  void Tick() override { mDesk.Follow(); }
  std::string LabelOf(SongButton button) const override;
  std::optional<bool> Can(SongCommand command) const override;
  void Do(SongCommand command) override;
  std::string Title() const override;
  std::string_view HintFor(const SongTarget& target, float x, float y) const override;
  bool Key(const iplug::IKeyPress& key) override;
  void Draw(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;
  void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;

 private:
  NotePlaces Places() const { return {mTools.places, mTools.model.view}; }

  SongTools& mTools;
  NoteDesk mDesk;
  uint32_t mPressedClip = 0;  // by the last press, 0: none
};

}  // namespace editor
