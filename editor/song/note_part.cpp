/*
 * Connects the song view to the note editor by passing presses, commands, keys and drawing on to
 * one NoteDesk, which holds the open clip and the chosen notes. While the desk is closed, nearly
 * everything here answers with null, false or an empty value, and a double click on a clip opens
 * it. DoubleClick depends on an earlier Press, which leaves the pressed clip in mPressedClip and
 * resets mDesk.taken.
 */
#include "editor/song/note_part.h"

#include <utility>

#include "editor/song/note_gestures.h"
#include "editor/song/note_paint.h"

namespace editor {

SongGesturePtr NotePart::Press(const SongTarget& target, const SongPointer& at) {
  // Stored before the test for an open desk, because DoubleClick needs it while the desk is still
  // closed.
  mPressedClip = target.clip;
  if (!mDesk.IsOpen()) return nullptr;
  const auto done = [] { return std::make_unique<SongGesture>(); };  // nobody else takes it
  if (target.kind == SongTarget::kNotes) {
    // Cleared first, so that a note left by an earlier press can't match in DoubleClick.
    mDesk.taken = 0;
    SongGesturePtr gesture = PressNotes(mTools, mDesk, at);
    return gesture ? std::move(gesture) : done();
  }
  if (target.Is(SongButton::kDone)) {
    mDesk.Close();
    return done();
  }
  if (!NotePlaces::Velocity(mTools.places).Contains(at.x, at.y)) return nullptr;
  SongGesturePtr slider = PressVelocity(mTools, mDesk, at);  // it lies over these two
  return slider ? std::move(slider) : done();
}

// What the first of the two presses took. A clip may have come with it.
bool NotePart::DoubleClick(const SongTarget& target, const SongPointer& at) {
  if (!mDesk.IsOpen()) {
    const bool isClip = target.kind == SongTarget::kClip || target.kind == SongTarget::kClipEdge;
    if (!isClip || velmora_seq::KindOfRow(target.row) == velmora_seq::RowKind::kAudio) return false;
    // If the first press met no clip, the focused one counts. After a press with clip 0 and the
    // focus on 7, a double click on 7 opens it; after a press on 5 it does not.
    const uint32_t pressed = mPressedClip != 0 ? mPressedClip : mTools.model.selection.Focused();
    if (pressed != target.clip) return false;
    mDesk.Open(target.clip, at.x);
    return true;
  }
  const velmora_seq::Item* clip = mDesk.Clip();
  const uint32_t note = target.kind == SongTarget::kNotes && clip ? NoteAt(mTools, *clip, at.x, at.y) : 0;
  // The exchange uses up the taken note, so one press can't lead to two erasures.
  if (note == 0 || std::exchange(mDesk.taken, 0) != note) return false;
  // A chosen note takes the whole choice with it, any other goes alone.
  mDesk.Erase(mDesk.Has(note) ? mDesk.Chosen() : velmora_seq::NoteChoice{note});
  return true;
}

bool NotePart::HasButtonAt(const SongTarget& target, float x, float y) const {
  return target.kind == SongTarget::kNotes && (mDesk.IsOnSplit(x, y) || mDesk.IsOnDelete(x, y));
}

std::string NotePart::LabelOf(SongButton button) const {
  return mDesk.IsOpen() && button == SongButton::kDone ? "BACK" : "";
}

// Empty means that the editor has no say, as no clip is open; false means that it forbids the
// command. Mirror needs only some note, since it takes all when none is chosen.
std::optional<bool> NotePart::Can(SongCommand command) const {
  const velmora_seq::Item* clip = mDesk.Clip();
  if (!clip) return {};
  switch (command) {
    case SongCommand::kPaste:
      return mDesk.CanPaste();
    case SongCommand::kJoin:
      return mDesk.CanJoin();
    case SongCommand::kMirror:
      return !clip->notes.empty();
    default:
      return !mDesk.Chosen().empty();
  }
}

// Tests none of the conditions in Can, and ignores commands not listed.
void NotePart::Do(SongCommand command) {
  switch (command) {
    case SongCommand::kCopy:
      return mDesk.Copy();
    case SongCommand::kPaste:
      return mDesk.Paste();
    case SongCommand::kJoin:
      return mDesk.Join();
    case SongCommand::kMirror:
      return mDesk.Mirror();
    case SongCommand::kDelete:
      return mDesk.Erase(mDesk.Chosen());
  }
}

std::string NotePart::Title() const {
  const int row = mTools.model.FocusedRow();
  return mDesk.IsOpen() ? "OSC " + std::to_string(row + 1) + " / MIDI NOTES" : "";
}

// The order matters where areas overlap: split button and cursor come before ruler and keys, and
// the grid is last. The views stay valid because they point to literals; a string built here would
// be gone on return.
std::string_view NotePart::HintFor(const SongTarget& target, float x, float y) const {
  const velmora_seq::Item* clip = mDesk.Clip();
  if (!clip) return {};
  if (target.Is(SongButton::kDone)) return "Back: Return to the arrangement from the note editor.";
  if (target.Is(SongButton::kMirror))
    return "Mirror: Reverse selected notes in time, or all notes if none are selected.";
  if (NotePlaces::Velocity(mTools.places).Contains(x, y))
    return "Velocity: Drag horizontally to set the selected notes to a velocity from 1 to 127.";
  if (target.kind == SongTarget::kOther)
    return "Note Editor: Edit pitches, timing and velocity for the selected MIDI item.";
  if (target.kind != SongTarget::kNotes) return {};
  const NotePlaces p = Places();
  if (mDesk.IsOnSplit(x, y)) return "Split: Divide selected items or notes at the cursor.";
  if (mDesk.IsOnCursor(x, y))
    return "Playhead: Drag to seek on the grid; hold before dragging for free positioning.";
  if (p.ruler.Contains(x, y))
    return "Note Ruler: Tap to seek and set the note paste or step-recording cursor.";
  if (p.keys.Contains(x, y))
    return "Note Pitches: Tap or drag to select all notes on pitch. Use SELECT tool to pick multiple keys.";
  if (mDesk.IsOnDelete(x, y)) return "Delete Notes: Remove the selected notes.";
  const velmora_seq::Note* note = mDesk.Find(NoteAt(mTools, *clip, x, y));
  if (!note) return "Note Grid: Tap to add a note, swipe to scroll, or hold-drag to select notes.";
  // The same strip that PaintNote marks, though it draws the mark only on notes wider than 24.
  return NotePlaces::Edge(p.Note(mTools.model.view.time, mDesk.Length(), *note)).Contains(x, y)
             ? "Note Length: Drag the right edge to resize selected notes. Hold to bypass snapping."
             : "Note: Drag to change time and pitch. Ctrl/Cmd adds to selection; hold for free movement.";
}

bool NotePart::Key(const iplug::IKeyPress& key) {
  if (!mDesk.IsOpen() || key.VK != iplug::kVK_ESCAPE) return false;
  mDesk.Close();
  return true;
}

void NotePart::Draw(iplug::igraphics::IGraphics& g, const SongPlaces&) {
  if (mDesk.IsOpen()) PaintNotes(g, mTools, mDesk);
}

void NotePart::DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces&) {
  if (mDesk.IsOpen()) PaintNoteCursor(g, mTools, mDesk);
}

}  // namespace editor
