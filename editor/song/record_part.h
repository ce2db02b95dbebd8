#pragma once

#include "editor/song/song_part.h"
#include "editor/song/song_parts.h"
#include "editor/song/song_recording.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

// REC, STEP and the "R" of the rows, and what is being played at this moment.
class RecordPart final : public SongPart {
 public:
  // Menus open over the editor.
  RecordPart(SongTools& tools, SongRecording& recording, RecordServices& services,
             iplug::igraphics::IControl& editor)
      : mTools(tools), mRecording(recording), mServices(services), mEditor(editor) {}

  bool Handles(SongButton button) const override;
  bool Handles(HeaderButton button, int row) const override;
  bool IsOn(SongButton button) const override;
  bool IsOn(HeaderButton button, int row) const override;
  std::string LabelOf(SongButton button) const override;
  void Follow(bool isOpen) override;
  bool IsArmed() const override { return mServices.ArmedRows() != 0; }
  bool NeedsKeys() const override { return mRecording.Now() != SongRecording::State::kOff; }
  SongGesturePtr Press(const SongTarget& target, const SongPointer& at) override;
  void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;
  void AskForGrid();

 private:
  void PaintPlayed(iplug::igraphics::IGraphics& g, const RowPlace& row);

  SongTools& mTools;
  SongRecording& mRecording;
  RecordServices& mServices;
  iplug::igraphics::IControl& mEditor;
  iplug::igraphics::IPopupMenu mMenu;
  int mCounted = -1;  // beats of the bar that is counted in
};

}  // namespace editor
