/*
 * Routes a command to the first part that gives an answer, and to the arrangement's commands when
 * none does. Can and Do walk the parts in the same order, so both settle on the same one.
 */
#include "editor/song/song_part.h"

#include "editor/song/song_gestures.h"

namespace editor {

bool Can(const SongTools& tools, SongCommand command) {
  for (const SongPart* part : tools.parts)
    if (const std::optional<bool> can = part->Can(command)) return *can;
  return tools.commands.Can(command);
}

void Do(SongTools& tools, SongCommand command) {
  tools.model.endHand();
  for (SongPart* part : tools.parts) {
    const std::optional<bool> can = part->Can(command);
    if (can && *can) part->Do(command);
    // A plain no ends the search too: neither later parts nor the arrangement get the command.
    if (can) return;
  }
  if (!tools.commands.Can(command)) return;
  tools.commands.Do(command);
  // Read after the paste, so the row is the one focused by then.
  if (command == SongCommand::kPaste) tools.model.view.rowToShow = tools.model.FocusedRow();
}

std::optional<SongCommand> CommandOf(SongButton button) {
  switch (button) {
    case SongButton::kCopy:
      return SongCommand::kCopy;
    case SongButton::kPaste:
      return SongCommand::kPaste;
    case SongButton::kJoin:
      return SongCommand::kJoin;
    case SongButton::kMirror:
      return SongCommand::kMirror;
    default:
      return {};
  }
}

}  // namespace editor
