/*
 * Joins the automation lanes to the song editor: it owns the desk, which keeps focus, choice and
 * cursor, and passes presses, keys, commands and painting on to it or to the lane gestures. Tick
 * lets the desk follow the song between events, and BeginAnew makes it leave what it held.
 */
#pragma once

#include "editor/song/lane_desk.h"
#include "editor/song/lane_places.h"
#include "editor/song/song_part.h"
#include "framework/graphics/popup_menu.h"

namespace editor {

// Automation lanes below the rows.
class LanePart final : public SongPart {
 public:
  // Menus open over the editor.
  LanePart(SongTools& tools, LaneServices& services, iplug::igraphics::IControl& editor)
      : mTools(tools), mDesk(tools, services), mEditor(editor) {}

  LaneDesk& Desk() { return mDesk; }

  bool Handles(HeaderButton button, int row) const override { return button == HeaderButton::kLanes; }
  bool IsOn(HeaderButton, int row) const override;
  // Empty when no lane is focused, which differs from false: then there is a lane, but the command
  // cannot be done.
  std::optional<bool> Can(SongCommand command) const override;
  void Do(SongCommand command) override;
  std::string_view HintFor(const SongTarget& target, float x, float y) const override;
  SongGesturePtr Press(const SongTarget& target, const SongPointer& at) override;
  bool DoubleClick(const SongTarget& target, const SongPointer& at) override;
  bool HasButtonAt(const SongTarget& target, float x, float y) const override;
  bool Key(const iplug::IKeyPress& key) override;
  void Tick() override { mDesk.Follow(); }
  void BeginAnew() override { mDesk.Leave(); }
  void DrawLanes(iplug::igraphics::IGraphics& g, const SongPlaces& places, const RowPlace& row) override;
  void DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;

 private:
  bool IsOnDelete(const LaneDesk::Place& place, float x, float y) const;  // of the chosen points
  bool PressButton(const LaneDesk::Place& place, const SongPointer& at);
  // Place and spot together, since point 2 of one lane is not point 2 of another. DoubleClick
  // compares two of these.
  struct Taken {
    LaneDesk::Place place;
    LanePlaces::Spot spot;
    bool operator==(const Taken&) const = default;
  };
  Taken SpotAt(const LaneDesk::Place& place, const SongPointer& at) const;
  void AskForTarget(const LaneDesk::Place& place, const iplug::igraphics::IRECT& anchor);

  SongTools& mTools;
  LaneDesk mDesk;
  iplug::igraphics::IControl& mEditor;
  // A member because the menu and its function are still needed after AskForTarget has returned.
  iplug::igraphics::IPopupMenu mMenu;
  Taken mTaken;  // by the last press
};

}  // namespace editor
