/*
 * Sorts a press on the arrangement by the kind of its target. Presses that are finished at once,
 * such as buttons and track links, act on the tools here and give null; the others are handed to
 * the function for their region, which may return a gesture. SongHand can then carry that gesture
 * through moves until the release.
 */
#include "editor/song/song_gestures.h"

#include "editor/song/song_part.h"

namespace editor {
namespace {

void PressButton(SongTools& tools, SongButton button) {
  // Buttons that stand for a command end here, so the switch below sees only those without one.
  if (const auto command = CommandOf(button)) return Do(tools, *command);
  SongModel& model = tools.model;
  // A second press on the active tool goes back to kEdit, while pressing Erase during Select
  // changes straight to kErase. Either way the choosing of track headers ends.
  const auto toggle = [&](SongTool tool) {
    model.tool = model.tool == tool ? SongTool::kEdit : tool;
    model.isChoosingTracks = false;
    // Runs only when Select was switched on, not off. During a recording the model just notes the
    // choice and arms the tracks afterwards.
    if (model.tool == SongTool::kSelect) model.ArmChosenTracks();
    model.Touch();
  };
  switch (button) {
    case SongButton::kDone:
      return tools.dialogs.LeaveSong();
    case SongButton::kPlay:
      return tools.transport.Toggle();
    case SongButton::kBars:
      return tools.dialogs.AskForLength();
    case SongButton::kClear:
      return tools.dialogs.AskWhatToClear();
    case SongButton::kSelect:
      return toggle(SongTool::kSelect);
    case SongButton::kErase:
      return toggle(SongTool::kErase);
    default:
      return;  // those of other parts
  }
}

}  // namespace

SongGesturePtr PressOn(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  switch (target.kind) {
    case SongTarget::kButton:
      PressButton(tools, static_cast<SongButton>(target.number));
      return nullptr;
    case SongTarget::kHTrack:
    case SongTarget::kHThumb:
    case SongTarget::kVTrack:
    case SongTarget::kVThumb:
      return PressScrollBar(tools, target, at);
    case SongTarget::kPlayhead:
    case SongTarget::kAddRegion:
    case SongTarget::kRemoveLoop:
    case SongTarget::kRegion:
    case SongTarget::kRuler:
      return PressRuler(tools, target, at);
    case SongTarget::kSelecting:
      // This field is public and changes no revision by itself, so Touch has to follow.
      tools.model.isChoosingTracks = false;
      tools.model.Touch();
      return nullptr;
    case SongTarget::kUnlinkTracks:
      tools.commands.UnlinkTracks(target.number);
      return nullptr;
    case SongTarget::kLinkTracks:
      tools.commands.LinkTracks();
      return nullptr;
    case SongTarget::kFader:
    case SongTarget::kHeaderButton:
    case SongTarget::kHeader:
      return PressHeader(tools, target, at);
    case SongTarget::kClipButton:
      return PressClipButton(tools, target, at);
    case SongTarget::kClip:
    case SongTarget::kClipEdge:
    case SongTarget::kRow:
      return PressRow(tools, target, at);
    // Empty ground has nothing to act on, so a drag there moves the view.
    case SongTarget::kLane:
    case SongTarget::kOther:
      return MakePan(tools, at);
    default:
      return nullptr;
  }
}

}  // namespace editor
