/*
 * Fixes zoom and scroll when constructed and derives the note boxes, buttons and key rows from
 * them, so a new scroll or zoom needs a new object.
 */
#include "editor/song/note_places.h"

namespace editor {

NotePlaces::NotePlaces(const SongPlaces& places, const SongView& view)
    : keyHeight(SongPlaces::kKeyHeight * places.unit * view.rowZoom),
      corner{places.content.L, places.content.T, places.lanes.L, places.rows.T},
      ruler(places.ruler),
      keys{places.content.L, places.rows.T, places.lanes.L, places.rows.B},
      notes(places.lanes),
      mTop(places.rows.T - view.scrollY),
      mUnit(places.unit) {}

IRECT NotePlaces::Note(const TimeAxis& time, float length, const velmora_seq::Note& note) const {
  // A note that runs past the clip's end is drawn only up to it.
  const float end = std::min(note.start + note.length, length);
  const float left = time.XOf(note.start);
  return {left, TopOf(note.pitch) + 1, std::max(time.XOf(end), left + 3), TopOf(note.pitch - 1) - 1};
}

IRECT NotePlaces::SplitButton(const TimeAxis& time, const IRECT& note, double cursor) const {
  const float x = std::clamp(time.XOf(cursor) - 24 * mUnit, notes.L + 2, notes.R - 50 * mUnit);
  // Below the note if 24 units fit there, otherwise above it: 22 for the button and 2 for the gap.
  const bool fitsBelow = note.B + 24 * mUnit <= notes.B;
  return IRECT::Sized(x, fitsBelow ? note.B + 2 * mUnit : note.T - 24 * mUnit, 48 * mUnit, 22 * mUnit);
}

IRECT NotePlaces::DeleteButton() const {
  return IRECT::Sized(notes.R - 78 * mUnit, notes.B - 34 * mUnit, 70 * mUnit, 26 * mUnit);
}

}  // namespace editor
